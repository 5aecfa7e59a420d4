import { createGif } from "@tests/gif";
import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import "@/style/index.css";
import MediaView from "./media-view";

test("only a dark theme puts a light ground behind transparent pictures", () => {
  draw(<MediaView source={createGif(9)} />);
  const readGround = () => getComputedStyle(stage.querySelector("img") ?? stage).backgroundImage;
  expect(readGround()).toContain("rgba(0, 0, 0, 0)");
  document.body.classList.add("theme-dark");
  expect(readGround()).toContain("rgb(224, 229, 231)");
  document.body.classList.remove("theme-dark");
});
