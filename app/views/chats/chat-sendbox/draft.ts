/** Converts the document of a send box to the texts and pictures that are sent. */
import type { JSONContent } from "@tiptap/core";
import emojiToolkit from "@/components/emoji";
import { collectLeaves } from "@/components/rich-text-editor/document-leaves";

interface PartStart {
  /** Index of the part's first leaf. */
  readonly start: number;
}

export interface DraftText extends PartStart {
  readonly type: "text";
  readonly text: string;
}

export interface DraftImage extends PartStart {
  readonly type: "image";
  /** The picture as a data URL. */
  readonly src: string;
  readonly name: string;
}

export type DraftPart = DraftText | DraftImage;

export interface Draft {
  readonly document: JSONContent;
  readonly leaves: readonly JSONContent[];
  readonly parts: readonly DraftPart[];
}

const isBlank = ({ type, text = "" }: JSONContent): boolean => type === "text" && !text.trim();

const isInCode = (before: string): boolean => before.split("```").length % 2 === 0;

/**
 * Mentions contain the member's id, because a name alone may consist of several words or belong to
 * several people.
 */
function writeMention({ id, label }: NonNullable<JSONContent["attrs"]>, before: string): string {
  const isKnown = /^#\d+$/.test(id) && !isInCode(before);
  return isKnown ? `[@${label}](@${id})` : `@${label ?? ""}`;
}

/** Returns the text for a leaf. `before` is the text that precedes it. */
function writeLeaf(leaf: JSONContent, before: string, next: JSONContent | undefined): string {
  const { type, text = "", attrs = {} } = leaf;
  if (type === "mention") return writeMention(attrs, before);
  if (type === "hardBreak") return before && "\n";
  if (type !== "text") return "";
  // Drop text that consists of spaces only, except between two mentions.
  if (isBlank(leaf)) return before && next?.type === "mention" ? text : "";
  return emojiToolkit.toShort(text);
}

/**
 * Splits a document into parts. Everything between two pictures is one text, with emoji as
 * shortnames.
 */
export function readDraft(document: JSONContent): Draft {
  const leaves = collectLeaves(document);
  const parts: DraftPart[] = [];
  let text = "";
  let start = 0;
  const endText = (): void => {
    // The editor adds empty paragraphs around pictures.
    if (text) parts.push({ type: "text", text: text.trimEnd(), start });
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

/** Returns the document reduced to the given parts. */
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

/** Returns the shortname if a text consists of a single emoji. */
export function findOnlyEmoji(text: string): string | undefined {
  const name = text.trim();
  return Object.hasOwn(emojiToolkit.emojiList, name) ? name : undefined;
}
