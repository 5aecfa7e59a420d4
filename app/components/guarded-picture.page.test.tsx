import { createGif } from "@tests/gif";
import { draw, stage } from "@tests/stage";
import { expect, test, vi } from "vitest";
import { sanitizeHTML } from "@/utils/sanitize-html";
import Avatar from "./avatar";
import { showPicturesIn } from "./guarded-picture";
import { drawPicture } from "./sample-pictures";

const picture = () => stage.querySelector("img");

test("an SVG picture has its original size, but the page never loads it directly", async () => {
  draw(<Avatar image={drawPicture(31, 20)} />);
  expect(picture()?.style.visibility).toBe("hidden");
  await expect.poll(() => picture()?.style.visibility).toBe("");
  expect([picture()?.naturalWidth, picture()?.naturalHeight]).toEqual([31, 20]);
  expect(picture()?.currentSrc).toMatch(/^blob:/);
});

test("an avatar on another computer isn't requested", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  draw(<Avatar image="file:///x/..//host/a.png" imageErrorView="none" />);
  expect(stage.textContent).toBe("none");
  expect(picture()).toBeNull();
});

const seeState = () => {
  const image = picture();
  return image?.naturalWidth && !image.style.visibility ? "picture" : stage.textContent;
};

test.each([
  ["a large picture", createGif(3000), "picture"],
  ["a large animated picture", createGif(3000, 2), "none"],
  ["a picture that is too large to display", createGif(9000), "none"],
  ["a long file", createGif(9, 2).padEnd(400_000, "A"), "picture"],
  ["a picture with very many frames", createGif(9, 20_000), "none"],
])("%s", async (_, address, expected) => {
  vi.spyOn(console, "warn").mockReturnValue();
  draw(<Avatar image={address} imageErrorView="none" />);
  await expect.poll(seeState).toBe(expected);
});

test("a large picture that has no end when it is checked for movement isn't displayed", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(XMLHttpRequest.prototype, "send").mockImplementation(function (this: XMLHttpRequest) {
    this.dispatchEvent(new ProgressEvent("progress", { loaded: 1e9 }));
  });
  draw(<Avatar image={createGif(3000)} imageErrorView="none" />);
  await expect.poll(() => stage.textContent).toBe("none");
});

test("a picture appears even if its view was hidden while it was loading", async () => {
  const image = Object.assign(new Image(), { src: drawPicture(31, 20) });
  stage.append(image);
  showPicturesIn(stage)();
  const stop = showPicturesIn(stage);
  await expect.poll(() => image.style.visibility).toBe("");
  expect(image.naturalWidth).toBe(31);
  stop();
});

test("pictures in inserted HTML are checked, too, and show their text if they can't be displayed", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  stage.innerHTML = sanitizeHTML(
    '<img alt="a" src="data:image/png,damaged"><img src="https://a.test/b.svg">',
  );
  const stop = showPicturesIn(stage);
  const [damaged, vector] = stage.querySelectorAll("img");
  expect(vector?.hasAttribute("src")).toBe(false);
  await expect.poll(() => damaged?.style.visibility).toBe("");
  stop();
});
