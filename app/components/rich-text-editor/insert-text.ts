/** Inserts plain text into the editor's document. */
import { Fragment, type Node, type Schema, Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";
import { REGEXP_MENTION_LINK } from "@/utils/string-helper";

const MENTION_LINK = new RegExp(REGEXP_MENTION_LINK);

/** Includes the line separators that presentations and documents use. */
const LINE_END = /\r\n?|[\n\v\f\u2028\u2029]/;

/** The browser processes the whole paragraph for each key press, so long texts are split. */
const LINES_PER_PARAGRAPH = 50;

/** Turns links such as "[@Li Na](@#12)" into mentions, as the chat shows them. */
const createLine = (schema: Schema, line: string): readonly Node[] =>
  line.split(MENTION_LINK).flatMap((piece, place, pieces) => {
    const id = `#${pieces[place + 1]}`;
    if (place % 3 === 1) return schema.node("mention", { id, label: piece });
    return place % 3 === 0 && piece ? schema.text(piece) : [];
  });

const createParagraph = (schema: Schema, lines: readonly string[]): Node =>
  schema.node(
    "paragraph",
    null,
    lines.flatMap((line, index) => [
      ...(index > 0 ? [schema.node("hardBreak")] : []),
      ...createLine(schema, line),
    ]),
  );

/**
 * Returns a transaction that replaces the selection with a text. Lines are separated by hard
 * breaks, spaces are kept, and no other markup than mentions is parsed.
 */
export function insertText({ schema, selection, tr }: EditorState, text: string): Transaction {
  const lines = text.split(LINE_END);
  if (selection.$from.parent.type.spec.code) return tr.insertText(lines.join("\n"));
  const paragraphs: Node[] = [];
  for (let start = 0; start < lines.length; start += LINES_PER_PARAGRAPH) {
    paragraphs.push(createParagraph(schema, lines.slice(start, start + LINES_PER_PARAGRAPH)));
  }
  // Open at both ends, so that the first and last line join the surrounding text.
  return tr.replaceSelection(new Slice(Fragment.from(paragraphs), 1, 1));
}
