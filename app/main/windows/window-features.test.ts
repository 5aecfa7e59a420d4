import { expect, test } from "vitest";
import { readWindowFeatures } from "./window-features";

test("only known features are converted to window options", () => {
  const title = encodeURIComponent("Files, closeConfirm=true 50%");
  const text = `title=${title},width=1000,minHeight=none,maximize=true,center=false,webPreferences=x,nodeIntegration=true,constructor=1`;
  expect(readWindowFeatures(text)).toEqual({
    title: "Files, closeConfirm=true 50%",
    width: 1000,
    maximize: true,
    center: false,
  });
  expect(readWindowFeatures("title=100%")).toEqual({ title: "100%" });
});
