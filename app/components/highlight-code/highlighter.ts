/**
 * Colours source code, a piece at a time: the page goes on working while a long file is read.
 * Grammars and themes load when the first code needs them.
 */
import flourite from "flourite";
import { createHighlighterCore, type HighlighterCore, type LanguageInput } from "shiki/core";
import { createJavaScriptRegexEngine } from "shiki/engine/javascript";
import { delay } from "@/utils/delay";

export interface Token {
  readonly content: string;
  readonly color?: string | undefined;
}

export type Line = readonly Token[];

export type Theme = "github-dark" | "github-light";

/** Each name leads to the grammar's own file, which brings those that it embeds. */
const GRAMMARS: Readonly<Record<string, LanguageInput>> = {
  html: () => import("shiki/langs/html.mjs"),
  css: () => import("shiki/langs/css.mjs"),
  javascript: () => import("shiki/langs/javascript.mjs"),
  jsx: () => import("shiki/langs/jsx.mjs"),
  tsx: () => import("shiki/langs/tsx.mjs"),
  vue: () => import("shiki/langs/vue.mjs"),
  svelte: () => import("shiki/langs/svelte.mjs"),
  java: () => import("shiki/langs/java.mjs"),
  php: () => import("shiki/langs/php.mjs"),
  python: () => import("shiki/langs/python.mjs"),
  json: () => import("shiki/langs/json.mjs"),
  cpp: () => import("shiki/langs/cpp.mjs"),
  c: () => import("shiki/langs/c.mjs"),
  csharp: () => import("shiki/langs/csharp.mjs"),
  swift: () => import("shiki/langs/swift.mjs"),
  go: () => import("shiki/langs/go.mjs"),
  bash: () => import("shiki/langs/bash.mjs"),
  xml: () => import("shiki/langs/xml.mjs"),
  yaml: () => import("shiki/langs/yaml.mjs"),
  typescript: () => import("shiki/langs/typescript.mjs"),
  less: () => import("shiki/langs/less.mjs"),
  scss: () => import("shiki/langs/scss.mjs"),
  dart: () => import("shiki/langs/dart.mjs"),
  ruby: () => import("shiki/langs/ruby.mjs"),
  sql: () => import("shiki/langs/sql.mjs"),
  kotlin: () => import("shiki/langs/kotlin.mjs"),
  ini: () => import("shiki/langs/ini.mjs"),
  apache: () => import("shiki/langs/apache.mjs"),
  makefile: () => import("shiki/langs/makefile.mjs"),
  rust: () => import("shiki/langs/rust.mjs"),
  cmake: () => import("shiki/langs/cmake.mjs"),
  diff: () => import("shiki/langs/diff.mjs"),
};

const ALIASES: Readonly<Record<string, string>> = {
  js: "javascript",
  ts: "typescript",
  kt: "kotlin",
};

/** These colours of the themes are too pale on our surfaces, so the window has its own for them. */
const ROLES = {
  "#24292e": "var(--code-text)",
  "#e1e4e8": "var(--code-text)",
  "#6a737d": "var(--code-comment)",
  "#d73a49": "var(--code-keyword)",
  "#f97583": "var(--code-keyword)",
  "#22863a": "var(--code-tag)",
  "#85e89d": "var(--code-tag)",
  "#e36209": "var(--code-variable)",
  "#ffab70": "var(--code-variable)",
};

/** Enough to tell the language by. */
const SAMPLE = 4000;
/** What goes on without end is a key or a picture, and the guess would take its time over it. */
const BEYOND_SAMPLE_LINE = /(?<=^.{200}).+/gm;

/** "text" when nothing tells. */
export function guessLanguage(code: string): string {
  const { language } = flourite(code.slice(0, SAMPLE).replace(BEYOND_SAMPLE_LINE, ""), {
    shiki: true,
  });
  return language && language !== "unknown" ? language : "text";
}

let highlighter: Promise<HighlighterCore> | undefined;

async function load(language: string): Promise<HighlighterCore> {
  const grammar = Object.hasOwn(GRAMMARS, language) ? GRAMMARS[language] : undefined;
  if (!grammar) throw new Error(`There are no colours for the language "${language}".`);
  highlighter ??= createHighlighterCore({
    themes: [import("shiki/themes/github-light.mjs"), import("shiki/themes/github-dark.mjs")],
    langs: [],
    engine: createJavaScriptRegexEngine({ forgiving: true }),
  }).catch((error: unknown) => {
    highlighter = undefined;
    throw error;
  });
  const loaded = await highlighter;
  await loaded.loadLanguage(grammar);
  return loaded;
}

/** Machine-made lines: reading one of them would take longer than the whole rest. */
const LONGEST_LINE = 2000;
/** Ample: the first line also waits until the grammar is in working order. */
const LONGEST_WAIT = 10_000;

/** The coloured lines of each slice of a code; the page can act in between. */
export async function* highlight(
  slices: readonly string[],
  name: string,
  theme: Theme,
): AsyncGenerator<readonly Line[]> {
  const lang = Object.hasOwn(ALIASES, name) ? (ALIASES[name] ?? name) : name;
  const loaded = await load(lang);
  let grammarState: ReturnType<HighlighterCore["getLastGrammarState"]> | undefined;
  for (const slice of slices) {
    const coloured = loaded.codeToTokens(slice, {
      lang,
      theme,
      colorReplacements: ROLES,
      tokenizeMaxLineLength: LONGEST_LINE,
      tokenizeTimeLimit: LONGEST_WAIT,
      ...(grammarState && { grammarState }),
    });
    ({ grammarState } = coloured);
    yield coloured.tokens;
    await delay(0);
  }
}
