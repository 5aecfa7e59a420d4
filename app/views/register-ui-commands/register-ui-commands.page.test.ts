import "@/platform/testing/bridge";
import { expect, test } from "vitest";
import { executeCommand, executeCommandLine } from "@/core/commander";
import { lang } from "@/core/lang";
import registerUICommands from ".";

registerUICommands(lang);

test.each([
  ["showChatSendCodeDialog", true],
  ["showModal", false],
])("a link that others wrote may run %s: %s", async (name, may) => {
  const answer = await executeCommandLine(name, { fromContent: true });
  expect(answer instanceof Error).toBe(!may);
});

test("links that others wrote show pictures, but none of another machine", async () => {
  const show = (address: string) =>
    executeCommandLine(`viewMedia/${encodeURIComponent(address)}`, { fromContent: true });
  await show("file:////other/share/a.png");
  await show(document.createElement("canvas").toDataURL());
  await expect
    .poll(() => [...document.images].map(({ src }) => src.slice(0, 5)))
    .toEqual(["data:"]);
  expect(document.querySelectorAll("[role=dialog]")).toHaveLength(1);
});

test("a menu needs no more than its place and its items", async () => {
  await executeCommand("contextMenu", { x: 9, y: 9 }, [{ label: "Preview draft" }]);
  await expect.poll(() => document.querySelector("[role=menu]")?.textContent).toBe("Preview draft");
});
