import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { displayRemove } from "@/components/display";
import { executeCommand, executeCommandLine } from "@/core/commander";
import { lang } from "@/core/lang";
import { md5 } from "@/utils/md5";
import registerUICommands from ".";

registerUICommands(lang);

test.each([
  ["showChatSendCodeDialog", true],
  ["showModal", false],
  ["showUpdateGuideDialog", true],
  ["showChatSendDialog", true],
  ["showChatShareDialog", false],
])("whether a link in a message can run %s: %s", async (name, may) => {
  const answer = await executeCommandLine(name, { fromContent: true });
  expect(answer instanceof Error).toBe(!may);
});

test("links in messages can show pictures, but not from other computers or in an existing window", async () => {
  vi.spyOn(window, "open").mockReturnValue(window);
  const show = (address: string) =>
    executeCommandLine(`viewMedia/${encodeURIComponent(address)}/?id=known`, { fromContent: true });
  await show("file:////other/share/a.png");
  const picture = document.createElement("canvas").toDataURL();
  await show(picture);
  const exposed = Object.keys(window).filter((name) => name.startsWith("galleryAPI"));
  expect(exposed).toEqual([`galleryAPI_${md5(picture)}`]);
});

test("a menu only needs a position and items", async () => {
  await executeCommand("contextMenu", { x: 9, y: 9 }, [{ label: "Preview draft" }]);
  await expect.poll(() => document.querySelector("[role=menu]")?.textContent).toBe("Preview draft");
});

test("a menu accepts options and reports when it is open", async () => {
  const items = [{ label: "Help" }];
  await executeCommand("contextMenu", { x: 9, y: 9 }, items, { id: "named" });
  await expect.poll(() => document.querySelector("#named")?.textContent).toBe("Help");
  const placed = vi.fn();
  await executeCommand("contextMenu", { x: 9, y: 9 }, items, {}, placed);
  await expect.poll(() => placed.mock.calls).toEqual([[]]);
});

test.each(["showMemberProfile/12", "showMemberProfile/?memberId=12"])(
  "a profile opens by %s",
  async (line) => {
    await executeCommandLine(line);
    await expect.poll(() => document.querySelector("#member-12")).not.toBeNull();
    displayRemove("member-12");
    await expect.poll(() => document.querySelector("#member-12")).toBeNull();
  },
);
