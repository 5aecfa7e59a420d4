import "@/platform/testing/bridge";
import { expect, test } from "vitest";
import { executeCommandLine } from "@/core/commander";
import { lang } from "@/core/lang";
import registerUICommands from ".";

test("links that others wrote show pictures, but none of another machine", async () => {
  registerUICommands(lang);
  const show = (address: string) =>
    executeCommandLine(`viewMedia/${encodeURIComponent(address)}`, { fromContent: true });
  await show("file:////other/share/a.png");
  await show(document.createElement("canvas").toDataURL());
  await expect
    .poll(() => [...document.images].map(({ src }) => src.slice(0, 5)))
    .toEqual(["data:"]);
  expect(document.querySelectorAll("[role=dialog]")).toHaveLength(1);
});
