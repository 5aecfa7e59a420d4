/**
 * Builds a PDF as one string: createPdf cuts the lines into pages, writePage turns each page into
 * a page object and a content stream, and assemble numbers the objects by their place in the list.
 * References such as "3 0 R" are written before that numbering, so the order of the list given to
 * assemble has to match them.
 */
const PAGE = { width: 595, height: 842, margin: 64 };
const LINE_HEIGHT = 20;
/**
 * The last line of a full page, at index 33, sits at 842 - 64 - 40 - 33 * 20 = 78, above the
 * margin of 64. One more would land at 58.
 */
const LINES_PER_PAGE = 34;

export interface PdfLine {
  /** Western letters only. */
  text: string;
  /** Makes the line a link. */
  url?: string;
}

/** Creates a plain PDF with a heading and lines of text. */
export function createPdf(title: string, lines: readonly PdfLine[]): Buffer {
  const pages: (readonly PdfLine[])[] = [];
  // Math.max gives an empty list one page with just the heading.
  for (let at = 0; at < Math.max(1, lines.length); at += LINES_PER_PAGE) {
    pages.push(lines.slice(at, at + LINES_PER_PAGE));
  }
  // Catalog, page list and font take numbers 1 to 3. A page takes two numbers, so the second page
  // is object 6 and its content object 7.
  const firstPage = 4;
  const kids = pages.map((_, page) => `${firstPage + 2 * page} 0 R`).join(" ");
  return assemble([
    "<< /Type /Catalog /Pages 2 0 R >>",
    `<< /Type /Pages /Count ${pages.length} /Kids [${kids}] >>`,
    "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
    ...pages.flatMap((page, number) => writePage(title, page, firstPage + 2 * number + 1)),
  ]);
}

function writePage(title: string, lines: readonly PdfLine[], contentId: number): string[] {
  const { width, height, margin } = PAGE;
  const topOf = (line: number) => height - margin - 40 - line * LINE_HEIGHT;
  const text = [
    `BT /F1 22 Tf ${margin} ${height - margin} Td (${escapeText(title)}) Tj ET`,
    ...lines.map((line, at) => {
      const color = line.url ? "0.1 0.4 0.8 rg" : "0.15 0.18 0.24 rg";
      return `BT /F1 12 Tf ${color} ${margin} ${topOf(at)} Td (${escapeText(line.text)}) Tj ET`;
    }),
  ].join("\n");
  const links = lines.flatMap(({ url }, at) => {
    const [bottom, top] = [topOf(at) - 5, topOf(at) + 13];
    const box = `${margin} ${bottom} ${width - margin} ${top}`;
    const action = `<< /S /URI /URI (${escapeText(url ?? "")}) >>`;
    return url
      ? `<< /Type /Annot /Subtype /Link /Border [0 0 0] /Rect [${box}] /A ${action} >>`
      : [];
  });
  return [
    `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${width} ${height}] /Contents ${contentId} 0 R ` +
      `/Resources << /Font << /F1 3 0 R >> >> /Annots [${links.join(" ")}] >>`,
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
  ];
}

/** Numbers the objects and adds the table of their positions. */
function assemble(objects: readonly string[]): Buffer {
  let file = "%PDF-1.4\n";
  // Each position is read before its object is appended. String lengths can serve as byte offsets
  // because latin1 writes one byte per character.
  const positions = objects.map((object, at) => {
    const position = file.length;
    file += `${at + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(position).padStart(10, "0")} 00000 n \n`;
  });
  const table = file.length;
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${positions.join("")}`;
  file += `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF\n`;
  return Buffer.from(file, "latin1");
}

const escapeText = (text: string): string => text.replace(/[\\()]/g, "\\$&");
