import { expect, test } from "vitest";
import { type CloseReason, decideClose } from "./close-decision";

test.each<[string, CloseReason, string | null, boolean, string]>([
  ["the tray's exit asks nothing", "quit", "ask", true, "close"],
  ["the tray's exit ends also what usually goes to the tray", "quit", "minimize", true, "close"],
  ["nobody is logged in", "close", null, true, "close"],
  ["goes to the tray", "close", "minimize", true, "putAway"],
  ["ends", "close", "close", true, "close"],
  ["asks", "close", "ask", true, "ask"],
  ["asks when the setting says nothing known", "close", "", true, "ask"],
  ["can't ask", "close", "ask", false, "close"],
])("closing the window: %s", (_, reason, option, canAsk, decision) => {
  expect(decideClose({ reason, option, canAsk })).toBe(decision);
});
