/*
 * Packs the smallest set of parts for a Word document into a zip: the content types, the
 * relationship that leads to the main part, and the main part with the paragraphs. The path
 * word/document.xml appears in all three entries and has to stay the same in each.
 */
import { makeZip } from "@dev-server/files/zip";

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const PACKAGE = "http://schemas.openxmlformats.org/package/2006";
const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const WORD = "http://schemas.openxmlformats.org/wordprocessingml/2006/main";
const MAIN_PART =
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml";

/**
 * The ampersand has to be replaced first, or the one in "&lt;" would be escaped again: "a<b" would
 * become "a&amp;lt;b". Quotes stay as they are, so the result suits element text but not attribute
 * values.
 */
const escapeText = (text: string): string => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");

/** Creates a Word document with one paragraph for each text. */
export function createWord(paragraphs: readonly string[]): Buffer {
  // Without xml:space, spaces at the beginning or end of a text could be lost. An empty list gives
  // a document with an empty body.
  const body = paragraphs.map(
    (text) => `<w:p><w:r><w:t xml:space="preserve">${escapeText(text)}</w:t></w:r></w:p>`,
  );
  return makeZip([
    {
      name: "[Content_Types].xml",
      content: `${XML}<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${MAIN_PART}"/></Types>`,
    },
    {
      name: "_rels/.rels",
      content: `${XML}<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="r1" Type="${OFFICE}/officeDocument" Target="word/document.xml"/></Relationships>`,
    },
    {
      name: "word/document.xml",
      content: `${XML}<w:document xmlns:w="${WORD}"><w:body>${body.join("")}</w:body></w:document>`,
    },
  ]);
}
