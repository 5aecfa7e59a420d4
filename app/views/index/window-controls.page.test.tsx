import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { events } from "@/core/events";
import { lang } from "@/core/lang";
import WindowControls from "./window-controls";

test("the labels of the window's buttons change with the language", async () => {
  lang.change("en", { "common.close": "Close" });
  draw(<WindowControls />);
  const name = () => stage.querySelector("#cls-window-btn")?.getAttribute("aria-label");
  expect(name()).toBe("Close");
  lang.change("ja", { "common.close": "閉じる" });
  events.emit("lang.change", lang);
  await expect.poll(name).toBe("閉じる");
});

test("a text field keeps the focus when the window is minimised or maximised", async () => {
  draw(
    <>
      <input />
      <WindowControls />
    </>,
  );
  const field = stage.querySelector("input");
  field?.focus();
  await userEvent.click(stage.querySelector("#max-window-btn") as Element);
  expect(document.activeElement).toBe(field);
});
