/** Puts plain text into the editor's document exactly as it is. */
import { Fragment, type Node, type Schema, Slice } from "@tiptap/pm/model";
import type { EditorState, Transaction } from "@tiptap/pm/state";

/** Presentations and documents end lines within a paragraph in ways of their own. */
const LINE_END = /\r\n?|[\n\v\f\u2028\u2029]/;

/** At each key press the browser works through the whole paragraph: long texts get several. */
const LINES_PER_PARAGRAPH = 50;

const createParagraph = (schema: Schema, lines: readonly string[]): Node =>
  schema.node(
    "paragraph",
    null,
    lines.flatMap((line, index) => [
      ...(index > 0 ? [schema.node("hardBreak")] : []),
      ...(line ? [schema.text(line)] : []),
    ]),
  );

/**
 * The transaction that puts a text in place of the selection, with hard breaks between its lines.
 * Nothing in it is read as markup, and blanks stay.
 */
export function insertText({ schema, selection, tr }: EditorState, text: string): Transaction {
  const lines = text.split(LINE_END);
  if (selection.$from.parent.type.spec.code) return tr.insertText(lines.join("\n"));
  const paragraphs: Node[] = [];
  for (let start = 0; start < lines.length; start += LINES_PER_PARAGRAPH) {
    paragraphs.push(createParagraph(schema, lines.slice(start, start + LINES_PER_PARAGRAPH)));
  }
  // Open at both ends: the first and the last line go on with what stands around them.
  return tr.replaceSelection(new Slice(Fragment.from(paragraphs), 1, 1));
}
