import { expect, test } from "vitest";
import { chooseExternalAction } from "./external-address";

test.each([
  ["https://example.com/a?b", "open", "open"],
  ["mailto:mia@example.com", "open", "refuse"],
  ["tel:+49123", "open", "refuse"],
  ["file:///home/mia/report.pdf", "showInFolder", "refuse"],
  ["file://server/share/setup.exe", "showInFolder", "refuse"],
  ["ms-msdt:/id", "refuse", "refuse"],
  ["javascript:alert(1)", "refuse", "refuse"],
  ["constructor:x", "refuse", "refuse"],
  ["no address", "refuse", "refuse"],
])("%s", (address, forApplication, forEmbedded) => {
  expect(chooseExternalAction(address, "application")).toBe(forApplication);
  expect(chooseExternalAction(address, "embedded")).toBe(forEmbedded);
});
