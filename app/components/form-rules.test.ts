import { expect, test } from "vitest";
import { safeAttributes } from "./dynamic-form";
import { findOptions } from "./search-box";

test("a field description can only set harmless attributes", () => {
  const described = {
    placeholder: "…",
    required: true,
    min: 1,
    onClick: "alert(1)",
    ONFOCUS: "alert(1)",
    style: "color: red",
    className: "affix",
    src: "https://10.0.0.5/x",
    formAction: "https://10.0.0.5/x",
    dangerouslySetInnerHTML: "<b>",
    children: "x",
    ref: "x",
    data: { nested: true },
    handler: () => undefined,
  };
  expect(safeAttributes(described)).toEqual({ placeholder: "…", required: true, min: 1 });
});

const groups = ["a b", "b", "a", "c a", "A"].map((label) => ({ label }));

test.each([
  ["", ["a b", "b", "a", "c a", "A"]],
  ["a", ["a", "a b", "c a"]],
  ["a b", ["a b", "b", "a", "c a"]],
  ["x", []],
])('options that match "%s"', (text, labels) =>
  expect(findOptions(text, groups).map(({ label }) => label)).toEqual(labels),
);
