/*
 * Removes the spaces from each expected text and checks that formatting restores them.
 */
import { expect, test } from "vitest";
import { addSpaceForConferenceNumber } from "./conference-number";

test.each(["12", "123 456", "123 456 789", "1234 567 890"])("a number reads %s", (text) => {
  expect(addSpaceForConferenceNumber(text.replaceAll(" ", ""))).toBe(text);
});
