/** Reads the editor's document for the send box. */
import type { JSONContent } from "@tiptap/core";

const TEXT_BLOCKS = new Set(["paragraph", "heading", "codeBlock"]);

/**
 * Returns texts, mentions, line breaks and pictures in order. Paragraphs are separated by a line
 * break, and adjacent texts are merged.
 */
export function collectLeaves(document: JSONContent): readonly JSONContent[] {
  const leaves: JSONContent[] = [];
  let followsText = false;

  function addInline(node: JSONContent): void {
    const last = leaves.at(-1);
    if (node.type !== "text" || last?.type !== "text") leaves.push(node);
    else leaves[leaves.length - 1] = { type: "text", text: `${last.text}${node.text}` };
  }
  function visit(node: JSONContent): void {
    const { type = "", content = [] } = node;
    if (TEXT_BLOCKS.has(type)) {
      if (followsText) leaves.push({ type: "hardBreak" });
      content.forEach(addInline);
      followsText = true;
    } else if (content.length > 0) content.forEach(visit);
    else {
      leaves.push(node);
      followsText = false;
    }
  }
  visit(document);
  return leaves;
}
