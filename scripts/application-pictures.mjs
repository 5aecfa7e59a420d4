/**
 * Draws the application's icons for windows, tray and taskbar, and its logo. Run it after changing a
 * drawing here, and commit the pictures, too.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Resvg } from "@resvg/resvg-js";
import { root } from "./setup.mjs";

const pictures = join(root, "media/img");
const resources = join(root, "app/resources");
const iconFont = join(root, "node_modules/@mdi/font/fonts/materialdesignicons-webfont.ttf");

const svg = (width, height, content) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${content}</svg>`;

const letter = (color) => `<path fill="${color}" d="M6 9h15v4h-5.500v13h-4V13H6Z"/>`;
const dot = (color) => `<rect x="22.500" y="9" width="4" height="4" rx=".9" fill="${color}"/>`;
const tile = (color, content) =>
  svg(32, 32, `<rect x="1" y="1" width="30" height="30" rx="7" fill="${color}"/>${content}`);

const mark = tile("#1a363f", letter("#fff") + dot("#ff7a63"));
const grayMark = tile("#8b979b", letter("#fff") + dot("#fff"));
/** Avatar of notifications from the company's other products. */
const senderMark = tile(
  "#0d6880",
  '<path fill="#fff" d="M7 8h4.200L16 20.800 20.800 8H25l-6.800 17h-4.400Z"/>',
);
const outline = svg(32, 32, letter("#000") + dot("#000"));
const nothing = svg(32, 32, "");

const logo = (color) =>
  svg(
    140,
    32,
    `<path fill="${color}" d="M3 6h17v3h-7v17h-3V9H3ZM30.200 6h3.400L42 26h-3.250l-2.100-5.100h-9.500L25.050 26H21.800ZM28.350 18h7.100L31.900 9.350ZM42.600 6h3.250l6.200 15.500L58.250 6h3.250L53.700 26h-3.300ZM66 6h8.200a6 6 0 0 1 1.700 11.760L81.400 26H77.800L72.600 18.100H69V26h-3ZM69 8.900v6.300h5a3.150 3.150 0 0 0 0-6.300ZM86 6h3v20h-3ZM93.600 6h3.600l5.400 7.700L108 6h3.600l-7.200 10 7.200 10H108l-5.400-7.700L97.200 26h-3.600l7.200-10Z"/><rect x="117" y="6" width="9" height="9" rx="1.800" fill="#d9543f"/>`,
  );

/** Characters of the icon font that mark the taskbar entries of child windows. */
const windowSigns = {
  "conference-win": "F0567",
  "file-win": "F0219",
  "gallery-win": "F02F9",
  "history-win": "F02DA",
  "texteditor-win": "F1A7C",
  "webview-win": "F059F",
};
const sign = (code) =>
  svg(
    32,
    32,
    `<circle cx="16" cy="16" r="16" fill="#0d6880"/><text x="16" y="23.500" font-size="20" font-family="Material Design Icons" text-anchor="middle" fill="#fff">&#x${code};</text>`,
  );

const draw = (drawing, width) =>
  new Resvg(drawing, {
    fitTo: { mode: "width", value: width },
    font: { loadSystemFonts: false, fontFiles: [iconFont] },
  })
    .render()
    .asPng();

/** Creates an icon file for Windows: a table of contents, followed by one PNG for each size. */
function drawIcon(drawing, sizes = [16, 24, 32, 48, 256]) {
  const images = sizes.map((size) => draw(drawing, size));
  const header = Buffer.alloc(6 + 16 * sizes.length);
  header.writeUInt16LE(1, 2);
  header.writeUInt16LE(sizes.length, 4);
  let offset = header.length;
  sizes.forEach((size, index) => {
    const entry = 6 + 16 * index;
    header.writeUInt8(size % 256, entry);
    header.writeUInt8(size % 256, entry + 1);
    header.writeUInt16LE(1, entry + 4);
    header.writeUInt16LE(32, entry + 6);
    header.writeUInt32LE(images[index].length, entry + 8);
    header.writeUInt32LE(offset, entry + 12);
    offset += images[index].length;
  });
  return Buffer.concat([header, ...images]);
}

for (const folder of [pictures, resources]) mkdirSync(folder, { recursive: true });
writeFileSync(join(resources, "icon-modern.png"), draw(mark, 256));

const files = {
  "icon.png": draw(mark, 128),
  "tray-icon.png": draw(mark, 48),
  "tray-gray-icon.png": draw(grayMark, 48),
  "tray-icon-transparent.png": draw(nothing, 48),
  "tray-iconTemplate.png": draw(outline, 18),
  "tray-iconTemplate@2x.png": draw(outline, 36),
  "tray-icon.ico": drawIcon(mark),
  "tray-gray-icon.ico": drawIcon(grayMark),
  "velmor-icon.png": draw(senderMark, 96),
  "logo.png": draw(logo("#1a363f"), 560),
  "logo-inverse.png": draw(logo("#fff"), 560),
  ...Object.fromEntries(
    Object.entries(windowSigns).map(([name, code]) => [`${name}.png`, draw(sign(code), 48)]),
  ),
};
for (const [name, data] of Object.entries(files)) writeFileSync(join(pictures, name), data);
