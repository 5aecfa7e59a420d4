import type { JSONContent } from "@tiptap/core";
import { beforeAll, expect, test } from "vitest";
import { loadEmoji } from "@/components/emoji";
import { cutDraft, findOnlyEmoji, readDraft } from "./draft";

beforeAll(loadEmoji);

const text = (content: string, mark?: string): JSONContent => ({
  type: "text",
  text: content,
  ...(mark && { marks: [{ type: mark }] }),
});
const mention = (label: string): JSONContent => ({ type: "mention", attrs: { id: label, label } });
const known: JSONContent = { type: "mention", attrs: { id: "#2", label: "Tom Becker" } };
const hardBreak: JSONContent = { type: "hardBreak" };
const line = (...content: JSONContent[]): JSONContent => ({ type: "paragraph", content });
const empty: JSONContent = { type: "paragraph" };
const image = (src: string, alt: string | null = null): JSONContent => ({
  type: "image",
  attrs: { src, alt },
});

const read = (...content: JSONContent[]) => readDraft({ type: "doc", content });
const tell = (...content: JSONContent[]): string[] =>
  read(...content).parts.map((part) => (part.type === "text" ? part.text : `<${part.src}>`));

test.each<[string, JSONContent[], string[]]>([
  ["a line break", [line(text("a"), hardBreak, text("b"))], ["a\nb"]],
  ["a line break at the beginning", [line(hardBreak, text("a"))], ["a"]],
  ["paragraphs", [line(text("a")), line(text("b"))], ["a\nb"]],
  ["an empty line between two others", [line(text("a")), empty, line(text("b"))], ["a\n\nb"]],
  ["empty lines in a pasted text", [line(text("a"), hardBreak, hardBreak, text("b"))], ["a\n\nb"]],
  ["a paragraph after a mention", [line(mention("Ann")), line(text("b"))], ["@Ann\nb"]],
  ["a sentence with a bold word", [line(text("a "), text("b", "bold"), text(" c"))], ["a b c"]],
  [
    "two mentions and a text",
    [line(mention("Ann"), text(" "), mention("Bo"), text(" hi"))],
    ["@Ann @Bo hi"],
  ],
  ["a colleague", [line(known, text(" hi"))], ["[@Tom Becker](@#2) hi"]],
  [
    "a colleague in a code block isn't mentioned",
    [line(text("```"), hardBreak, known, hardBreak, text("```"), known)],
    ["```\n@Tom Becker\n```[@Tom Becker](@#2)"],
  ],
  ["text around a picture", [line(text("a")), image("1"), line(text("b"))], ["a", "<1>", "b"]],
  ["pictures followed by empty paragraphs", [image("1"), empty, image("2"), empty], ["<1>", "<2>"]],
  ["a text before a picture", [line(text("a")), empty, image("1")], ["a", "<1>"]],
  ["blanks alone", [line(text("  ")), empty, line(text(" "))], []],
  ["indented lines", [line(text("if a:"), hardBreak, text("    b"))], ["if a:\n    b"]],
  ["emoji that were typed as characters", [line(text("so 😀"))], ["so :grinning:"]],
])("%s", (_, content, expected) => expect(tell(...content)).toEqual(expected));

test.each([
  [":grinning:", ":grinning:"],
  [" :grinning:\n", ":grinning:"],
  [":grinning: :grinning:", undefined],
  [":nothing_of_this_name:", undefined],
  ["constructor", undefined],
])("an emoji alone: %j", (content, expected) => expect(findOnlyEmoji(content)).toBe(expected));

test("unsent content is restored as it was written, without the parts that were sent", () => {
  const content = [line(text("a")), image("1", "a.png"), line(text("b"), hardBreak, text("c"))];
  const draft = read(...content);
  const [first, second, third] = draft.parts;
  if (!first || !second || !third) throw new Error("Three messages were expected.");
  expect(cutDraft(draft, [first, second, third])).toBe(draft.document);
  expect(cutDraft(draft, [second, third]).content).toEqual(content.slice(1));
  expect(cutDraft(draft, [second]).content).toEqual(content.slice(1, 2));
});
