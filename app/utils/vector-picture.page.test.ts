import { expect, test, vi } from "vitest";
import { getImageSize } from "./image";
import { mayBeVector, toBitmap } from "./vector-picture";

const svg = (attributes: string, content: string): string =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" ${attributes}>${content}</svg>`)}`;

test.each([
  ["data: image/svg+xml,x", true],
  ["da\nta:image/SVG+xml,x", true],
  ["data:image/png,x.svg", false],
  ["file:///a/b.%73v%67?c", true],
  ["../b.s\nvg", true],
  ["https://a.test/b.png?c=d.svg", false],
])("%j: %s", (address, expected) => expect(mayBeVector(address)).toBe(expected));

test.each(["", 'width="90"', 'width="90" height="60"', 'viewBox="0 0 90 60"'])(
  "the bitmap shows the whole picture: <svg %s>",
  async (attributes) => {
    const address = await toBitmap(svg(attributes, '<rect width="50%" height="50%" fill="red"/>'));
    const picture = Object.assign(new Image(), { src: address });
    await picture.decode();
    const { naturalWidth: width, naturalHeight: height } = picture;
    const context = new OffscreenCanvas(width, height).getContext("2d");
    context?.drawImage(picture, 0, 0);
    const redAt = (part: number) =>
      context?.getImageData(width * part, height * part, 1, 1).data.slice(0, 1);
    expect([redAt(0.45), redAt(0.55)]).toEqual([
      Uint8ClampedArray.of(255),
      Uint8ClampedArray.of(0),
    ]);
  },
);

test("measuring a picture that takes forever to draw fails, and the page goes on working", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const levels = Array.from(
    { length: 30 },
    (_, level) => `<g id="a${level + 1}"><use href="#a${level}"/><use href="#a${level}"/></g>`,
  );
  const content = `<rect id="a0" width="9" height="9"/>${levels.join("")}`;
  await expect(getImageSize(svg("", content))).rejects.toThrow("takes too long");
});

test("a picture whose server never answers doesn't keep the others waiting", async () => {
  vi.spyOn(XMLHttpRequest.prototype, "send").mockReturnValueOnce();
  void toBitmap("https://a.test/a.svg");
  expect(await toBitmap(svg("", "<circle/>"))).toContain("blob:");
});

test("a picture that is too long isn't read to its end", async () => {
  const part = " ".repeat(1_000_000);
  const parts = ['<svg xmlns="http://www.w3.org/2000/svg">', ...Array(60).fill(part), "</svg>"];
  const address = URL.createObjectURL(new Blob(parts, { type: "image/svg+xml" }));
  await expect(toBitmap(address)).rejects.toThrow("too large");
  URL.revokeObjectURL(address);
});
