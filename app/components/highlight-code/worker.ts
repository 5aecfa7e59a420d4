/**
 * Colours source code. Runs in a worker, because some grammars need ages for a short text, and
 * nothing else can end a regular expression. Grammars are loaded on demand.
 */
import flourite from "flourite";
import { createHighlighterCore, type LanguageInput } from "shiki/core";
import { createJavaScriptRegexEngine } from "shiki/engine/javascript";
import { cutText } from "@/utils/cut-text";

export interface Token {
  readonly content: string;
  readonly color?: string | undefined;
}

export type Line = readonly Token[];

export interface Task {
  readonly code: string;
  /** Empty if it must be guessed. */
  readonly lang: string;
  readonly theme: "github-dark" | "github-light";
}

/** First the language, then the lines of each part. Empty ones only say that the worker is alive. */
export interface Answer {
  readonly lang?: string;
  readonly lines?: readonly Line[];
}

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
function guessLanguage(code: string): string {
  const { language } = flourite(code.slice(0, SAMPLE).replace(BEYOND_SAMPLE_LINE, ""), {
    shiki: true,
  });
  return language && language !== "unknown" ? language : "text";
}

const highlighter = createHighlighterCore({
  themes: [import("shiki/themes/github-light.mjs"), import("shiki/themes/github-dark.mjs")],
  langs: [],
  engine: createJavaScriptRegexEngine({ forgiving: true }),
});

/** Longer lines are usually generated, and would take more time than all others. */
const LONGEST_LINE = 2000;

const answer = (about: Answer | null): void => postMessage(about);

async function colour({ code, lang: given, theme }: Task): Promise<void> {
  const lang = given || guessLanguage(code);
  answer({ lang });
  const name = Object.hasOwn(ALIASES, lang) ? (ALIASES[lang] ?? lang) : lang;
  const grammar = Object.hasOwn(GRAMMARS, name) ? GRAMMARS[name] : undefined;
  const loaded = await highlighter;
  // "text" needs no grammar. An unknown language fails in the next step.
  if (grammar) await loaded.loadLanguage(grammar);
  let grammarState: ReturnType<typeof loaded.getLastGrammarState> | undefined;
  for (const { text } of cutText(code)) {
    // The last line break would add an empty line, which can change the colours after it.
    const isComplete = text.endsWith("\n");
    const result = loaded.codeToTokens(isComplete ? text.slice(0, -1) : text, {
      lang: name,
      theme,
      colorReplacements: ROLES,
      tokenizeMaxLineLength: LONGEST_LINE,
      tokenizeTimeLimit: 0, // busy computers need long for the first line
      ...(grammarState && { grammarState }),
    });
    ({ grammarState } = result);
    answer({ lines: isComplete ? [...result.tokens, []] : result.tokens });
  }
}

/** Ends each task with null. */
addEventListener("message", async ({ data }: MessageEvent<Task>) => {
  answer({});
  // Loading a grammar may take its time.
  const pulse = setInterval(answer, 500, {});
  await colour(data).catch((error: unknown) => console.error("Code can't be coloured.", error));
  clearInterval(pulse);
  answer(null);
});
