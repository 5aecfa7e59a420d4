/*
 * Checks colours from their sources to their CSS, and the styles that the skin functions derive
 * from them. The tables compare finished texts and style objects, while the single tests cover
 * limits, contrast and repeatability.
 */
import { expect, test } from "vitest";
import { Color, isColor } from "./color";
import { longShadow, skinStyle } from "./skin";

// Numbers are limited and then rounded down: 300 becomes 255, -5 becomes 0 and 12.7 becomes 12,
// which gives #ff000c. A hue alone is white because the missing lightness counts as 1.
test.each<[string, Color, string]>([
  ["a short hex text", new Color("#F0A"), "#ff00aa"],
  ["numbers out of range", new Color(300, -5, 12.7), "#ff000c"],
  ["some opacity", new Color(0, 0, 0, 0.5), "rgba(0,0,0,0.5)"],
  ["nothing to see", new Color("Transparent"), "transparent"],
  ["hue, saturation and lightness", new Color({ h: 0, s: 1, l: 0.5 }), "#ff0000"],
  ["a hue alone", new Color({ h: 120 }), "#ffffff"],
  ["single channels", new Color({ g: 255 }), "#00ff00"],
  ["one half faded", new Color("#fff").fade(50), "rgba(255,255,255,0.5)"],
])("the colour %s", (_, color, css) => expect(color.css).toBe(css));

test.each(["#ggg", "#12345", "red"])("%s is an invalid colour", (text) => {
  expect(isColor(text)).toBe(false);
  expect(() => new Color(text)).toThrow(`Wrong hex string! (hex: ${text})`);
});

test("changed values stay within their limits", () => {
  const color = new Color({ h: 10, s: 0.8, l: 0.5 });
  // Channels are whole numbers, so a hue that went through them is only near 340. The precision of
  // 0 accepts a difference below 0.5.
  expect(color.clone().spin(-30).H).toBeCloseTo(340, 0);
  expect(color.clone().saturate(50).S).toBe(1);
  expect(color.clone().darken(10).L).toBeCloseTo(0.4, 1);
  expect(color.clone().lighten(90).hex).toBe("#ffffff");
});

test("the text colour has enough contrast", () => {
  expect(new Color("#fff").contrast().hex).toBe("#000000");
  expect(new Color("#000").contrast().hex).toBe("#ffffff");
  // With an opacity of 0.4, below the limit of 0.5, even black gets the dark text.
  expect(new Color(0, 0, 0, 0.4).contrast("#fff", "#111").hex).toBe("#111111");
});

test("a name always has the same colour", () => {
  expect(skinStyle("Li")).toEqual(skinStyle("Li"));
  expect(skinStyle("Li").backgroundColor).not.toBe(skinStyle("Na").backgroundColor);
});

// `toEqual` compares whole styles, so an unexpected key with a value fails the test.
test.each([
  ["a dark colour", skinStyle("#3a3a3a"), { backgroundColor: "#3a3a3a", color: "#fff" }],
  ["no code", skinStyle(undefined), { backgroundColor: "#000000", color: "#fff" }],
  ["an empty name", skinStyle(""), { backgroundColor: "#e05151", color: "#fff" }],
  [
    "an outline",
    skinStyle({ code: "#00f", outline: true, width: 20 }),
    { borderColor: "#0000ff", color: "#0000ff", width: 20 },
  ],
  ["text only", skinStyle("#00f", { backTint: false, textColor: "#111" }), { color: "#0000ff" }],
  [
    "a shadow",
    skinStyle("#000", { longShadow: 2 }),
    { backgroundColor: "#000000", color: "#fff", textShadow: "#000000 1px 1px,#000000 2px 2px" },
  ],
])("the colours of %s", (_, style, expected) => expect(style).toEqual(expected));

test("a long shadow", () => {
  // Colours in hex contain no commas, so the number of pieces is the number of shadows.
  expect(longShadow(true, "#fff", true).split(",")).toHaveLength(40);
});
