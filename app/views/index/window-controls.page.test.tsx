import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import { events } from "@/core/events";
import { lang } from "@/core/lang";
import WindowControls from "./window-controls";

test("the window's buttons are called by the language that was switched to", async () => {
  lang.change("en", { "common.close": "Close" });
  draw(<WindowControls />);
  const name = () => stage.querySelector("#cls-window-btn")?.getAttribute("aria-label");
  expect(name()).toBe("Close");
  lang.change("ja", { "common.close": "閉じる" });
  events.emit("lang.change", lang);
  await expect.poll(name).toBe("閉じる");
});
