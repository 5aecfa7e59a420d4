import { readFileSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { z } from "zod";
import offered from "@/config/lang.json";
import { zhCN } from "./zh-cn";

const folder = join(import.meta.dirname, "../../lang");
/** Whoever can be offered a language has to find its file; Simplified Chinese is built in. */
const languages = offered.ALL.map(({ name }) => name).filter((name) => name !== "zh-cn");

const builtIn: ReadonlyMap<string, string> = new Map(Object.entries(zhCN));
const read = (language: string): ReadonlyMap<string, string> =>
  new Map(
    Object.entries(
      z
        .record(z.string(), z.string())
        .parse(JSON.parse(readFileSync(join(folder, `${language}.json`), "utf8"))),
    ),
  );

const placeholders = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort().join(" ");
const suggestions = (text: string) => text.split("|").filter((part) => part.trim() !== "").length;
/** The fields that a date pattern shows; anything that is neither field nor sign stays visible. */
const dateFields = (pattern: string) =>
  [...new Set(pattern.replace(/[\s\d.,/\-年月日]/g, ""))].sort().join("");

/** What a translated text has to share with the built-in one, and for which keys. */
const shared: readonly (readonly [string, string, (text: string) => unknown])[] = [
  ["placeholders", "", placeholders],
  ["number of suggestions", "error.suggestion.", suggestions],
  ["date fields", "time.format.", dateFields],
];

describe.each(languages)("%s", (language) => {
  const texts = read(language);

  test("contains exactly the built-in keys", () => {
    expect([...texts.keys()].sort()).toEqual([...builtIn.keys()].sort());
    expect([...texts].filter(([, text]) => text.trim() === "")).toEqual([]);
  });

  test.each(shared)("shares the %s with the built-in texts", (_, prefix, trait) => {
    const differing = [...builtIn].filter(
      ([key, text]) => key.startsWith(prefix) && trait(texts.get(key) ?? text) !== trait(text),
    );
    expect(differing.map(([key]) => `${key}: ${texts.get(key)}`)).toEqual([]);
  });
});
