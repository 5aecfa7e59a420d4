import { expect, test } from "vitest";
import { decodePng } from "./image/png";
import { nativeImage } from "./native-image";

/** 16 × 16, red above and blue below with a yellow corner; progressive, with subsampled colours. */
const photo =
  "/9j/4AAQSkZJRgABAQAAAQABAAD/2wBDAA0JCgsKCA0LCgsODg0PEyAVExISEyccHhcgLikxMC4pLSwzOko+MzZGNywtQFdBRkxOUlNSMj5aYVpQYEpRUk//2wBDAQ4ODhMREyYVFSZPNS01T09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT09PT0//wgARCAAQABADASIAAhEBAxEB/8QAFwAAAwEAAAAAAAAAAAAAAAAAAAMEBv/EABUBAQEAAAAAAAAAAAAAAAAAAAME/9oADAMBAAIQAxAAAAG3PIGs/8QAFxABAQEBAAAAAAAAAAAAAAAAABEEM//aAAgBAQABBQLbwqq//8QAGREAAQUAAAAAAAAAAAAAAAAAAQACAwQR/9oACAEDAQE/AY7IYMC//8QAGhEAAgIDAAAAAAAAAAAAAAAAAQMAAgUSIf/aAAgBAgEBPwFGMK66ns//xAAVEAEBAAAAAAAAAAAAAAAAAAAggf/aAAgBAQAGPwKj/8QAFxAAAwEAAAAAAAAAAAAAAAAAAREggf/aAAgBAQABPyE1nH//2gAMAwEAAgADAAAAEMP/xAAVEQEBAAAAAAAAAAAAAAAAAAAAEf/aAAgBAwEBPxCrn//EABcRAAMBAAAAAAAAAAAAAAAAAAARMdH/2gAIAQIBAT8Qayqlp//EABoQAAICAwAAAAAAAAAAAAAAAAERABAxcfD/2gAIAQEAAT8QCx8GbRzkmn//2Q==";
/** 9 × 9, red above and blue below; interlaced, 16 bits per channel. */
const drawing =
  "iVBORw0KGgoAAAANSUhEUgAAAAkAAAAJEAIAAAFIZH2SAAAAXUlEQVQY05WPwQ3AIAwDzxKDsEkZjc2ASRgl/aEgkVbcMydbjsxYCGAdnDFTBSoebVHvtx41g0KECtAs1Bao1DnXpqFAdOA51O1vezENMreE035iQ+d93ygD8zr2AveRIQk13KbwAAAAAElFTkSuQmCC";

test.each([
  ["a photo", "jpeg", photo, 16, [255, 255, 0]],
  ["a drawing", "png", drawing, 9, [255, 0, 0]],
])("%s is converted to PNG", (_, type, data, size, corner) => {
  const image = nativeImage.createFromDataURL(`data:image/${type};base64,${data}`);
  expect(image.getSize()).toEqual({ width: size, height: size });
  const pixels = decodePng(image.toPNG())?.pixels ?? [];
  const colorsOf = (pixel = 0) => [pixel >>> 16, pixel >>> 8, pixel].map((value) => value & 255);
  const isClose = (one: number[], other: number[]) =>
    one.every((value, index) => Math.abs(value - (other[index] ?? 0)) < 24);
  expect(colorsOf(pixels[0])).toSatisfy((color: number[]) => isClose(color, corner));
  expect(colorsOf(pixels.at(-1))).toSatisfy((color: number[]) => isClose(color, [0, 0, 255]));
});

test.each([
  ["a text", Buffer.from("not a picture")],
  ["an incomplete file", Buffer.from(drawing, "base64").subarray(0, 80)],
  ["nothing", Buffer.alloc(0)],
])("%s is an empty image", (_, file) => {
  const image = nativeImage.createFromBuffer(file);
  expect([image.isEmpty(), image.toPNG().length]).toEqual([true, 0]);
});
