/** From the document of a send box to what its chat is sent: texts and pictures in their order. */
import type { JSONContent } from "@tiptap/core";
import emojiToolkit from "@/components/emoji";
import { collectLeaves } from "@/components/rich-text-editor/document-leaves";

interface PartStart {
  /** Where the part begins among the leaves. */
  readonly start: number;
}

export interface DraftText extends PartStart {
  readonly type: "text";
  readonly text: string;
}

export interface DraftImage extends PartStart {
  readonly type: "image";
  /** The picture as a data address. */
  readonly src: string;
  readonly name: string;
}

export type DraftPart = DraftText | DraftImage;

export interface Draft {
  readonly document: JSONContent;
  readonly leaves: readonly JSONContent[];
  readonly parts: readonly DraftPart[];
}

const isEmptyParagraph = ({ type, content }: JSONContent): boolean =>
  type === "paragraph" && !content?.length;

const isBlank = ({ type, text = "" }: JSONContent): boolean => type === "text" && !text.trim();

/** Paragraphs without content leave no line. */
function readLeaves({ content = [], ...document }: JSONContent): readonly JSONContent[] {
  return collectLeaves({ ...document, content: content.filter((node) => !isEmptyParagraph(node)) });
}

const isInCode = (before: string): boolean => before.split("```").length % 2 === 0;

/** A name alone would be found among colleagues only while it is one word and one person's. */
function writeMention({ id, label }: NonNullable<JSONContent["attrs"]>, before: string): string {
  const isKnown = /^#\d+$/.test(id) && !isInCode(before);
  return isKnown ? `[@${label}](@${id})` : `@${label ?? ""}`;
}

/** What a leaf adds to a text that holds `before` already. */
function writeLeaf(leaf: JSONContent, before: string, next: JSONContent | undefined): string {
  const { type, text = "", attrs = {} } = leaf;
  if (type === "mention") return writeMention(attrs, before);
  if (type === "hardBreak") return before && "\n";
  if (type !== "text") return "";
  // Blanks alone are no text, but they keep two names apart.
  if (isBlank(leaf)) return before && next?.type === "mention" ? text : "";
  return emojiToolkit.toShort(text);
}

/** Everything between two pictures is one text, with its emoji as shortnames. */
export function readDraft(document: JSONContent): Draft {
  const leaves = readLeaves(document);
  const parts: DraftPart[] = [];
  let text = "";
  let start = 0;
  const endText = (): void => {
    if (text) parts.push({ type: "text", text, start });
    text = "";
  };
  for (const [index, leaf] of leaves.entries()) {
    if (leaf.type === "image") {
      endText();
      const { src, alt } = leaf.attrs ?? {};
      parts.push({ type: "image", src: String(src), name: alt ?? "", start: index });
      start = index + 1;
    } else text += writeLeaf(leaf, text, leaves[index + 1]);
  }
  endText();
  return { document, leaves, parts };
}

/** The document with these parts alone. */
export function cutDraft(
  { document, leaves, parts }: Draft,
  kept: readonly DraftPart[],
): JSONContent {
  if (kept.length === parts.length) return document;
  const content = kept.flatMap((part) => {
    const own = leaves.slice(part.start, parts[parts.indexOf(part) + 1]?.start);
    return part.type === "image" ? own.slice(0, 1) : { type: "paragraph", content: own };
  });
  return { type: "doc", content };
}

/** The name of an emoji that is all there is in a text. */
export function findOnlyEmoji(text: string): string | undefined {
  const name = text.trim();
  return Object.hasOwn(emojiToolkit.emojiList, name) ? name : undefined;
}
