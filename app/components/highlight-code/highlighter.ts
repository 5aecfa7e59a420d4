/**
 * Highlights source code in pieces, so that long code doesn't block the page. Grammars and themes
 * are loaded on demand.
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

/** Imports of the grammars. Each one includes its embedded languages. */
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

/** Replaces the theme colours whose contrast is too low on the window's backgrounds. */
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

/** Number of characters used for detecting the language. */
const SAMPLE = 4000;
/**
 * Very long lines are cut before the detection, because they are usually keys or pictures and take
 * too long.
 */
const BEYOND_SAMPLE_LINE = /(?<=^.{200}).+/gm;

/** Returns "text" for an unknown language. */
export function guessLanguage(code: string): string {
  const { language } = flourite(code.slice(0, SAMPLE).replace(BEYOND_SAMPLE_LINE, ""), {
    shiki: true,
  });
  return language && language !== "unknown" ? language : "text";
}

let highlighter: Promise<HighlighterCore> | undefined;

async function load(language: string): Promise<HighlighterCore> {
  const grammar = Object.hasOwn(GRAMMARS, language) ? GRAMMARS[language] : undefined;
  if (!grammar)
    throw new Error(`Syntax highlighting isn't available for the language "${language}".`);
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

/** Longer lines are usually generated, and would take more time than all others. */
const LONGEST_LINE = 2000;
/**
 * Milliseconds for preparing a grammar, and for each part. Some grammars take minutes for thousands
 * of open brackets; then the rest of the code stays plain.
 */
const LONGEST_START = 2000;
const LONGEST_PART = 200;
/** The page can respond after this time in milliseconds. */
const LONGEST_STEP = 10;

/** Yields the highlighted lines of each part. The page can respond in between. */
export async function* highlight(
  slices: readonly string[],
  name: string,
  theme: Theme,
): AsyncGenerator<readonly Line[]> {
  const lang = Object.hasOwn(ALIASES, name) ? (ALIASES[name] ?? name) : name;
  const loaded = await load(lang);
  let grammarState: ReturnType<HighlighterCore["getLastGrammarState"]> | undefined;
  let timeLeft = LONGEST_START + slices.length * LONGEST_PART;
  let step = 1;
  for (const slice of slices) {
    const lines = slice.split("\n");
    const coloured: Line[] = [];
    while (coloured.length < lines.length) {
      const start = performance.now();
      const next = lines.slice(coloured.length, coloured.length + step);
      const result = loaded.codeToTokens(next.join("\n"), {
        lang,
        theme,
        colorReplacements: ROLES,
        tokenizeMaxLineLength: LONGEST_LINE,
        tokenizeTimeLimit: timeLeft,
        ...(grammarState && { grammarState }),
      });
      ({ grammarState } = result);
      coloured.push(...result.tokens);
      const duration = performance.now() - start;
      timeLeft -= duration;
      if (timeLeft <= 0) return;
      if (duration < LONGEST_STEP) step *= 2;
      else {
        step = Math.ceil(step / 2);
        await delay(0);
      }
    }
    yield coloured;
    await delay(0);
  }
}
