import { expect, test } from "vitest";
import { arrangeActions, type ModalActions } from "./actions";

const texts = { confirm: "OK", cancel: "Cancel" };
const cases: readonly [string, ModalActions, string[], string[]][] = [
  ["the defaults", true, ["OK", "Cancel"], ["Cancel", "OK"]],
  [
    "cancel given first",
    [{ type: "cancel" }, { type: "submit", label: "Go on" }],
    ["Go on", "Cancel"],
    ["Cancel", "Go on"],
  ],
  [
    "an order of its own",
    [{ type: "cancel", order: 8000 }, { type: "submit" }],
    ["OK", "Cancel"],
    ["Cancel", "OK"],
  ],
  [
    "a type of its own",
    [{ type: "submit" }, { type: "changeImg", label: "Change" }],
    ["Change", "OK"],
    ["Change", "OK"],
  ],
  [
    "all kinds",
    [{ type: "secondary" }, { type: "primary" }, { type: "submit" }],
    ["OK", "PRIMARY", "SECONDARY"],
    ["SECONDARY", "PRIMARY", "OK"],
  ],
  ["one by name", "cancel", ["Cancel"], ["Cancel"]],
  ["any other text", "none", [], []],
  ["none", false, [], []],
];

test.each(cases)("order of the buttons: %s", (_, actions, elsewhere, mac) => {
  const labels = (isMac: boolean) =>
    arrangeActions(actions, texts, isMac).map(({ label }) => label);
  expect(labels(false)).toEqual(elsewhere);
  expect(labels(true)).toEqual(mac);
});
