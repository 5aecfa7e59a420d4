import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, expect, test, vi } from "vitest";
import { enter, leave, ME } from "@/core/im/testing/account";
import { getLocalConfig, setLocalConfig } from "@/core/local-config";
import { setDebugLogLevel } from "@/utils/debug";
import MenuPane from "./menu-pane";

setDebugLogLevel(0);
afterEach(leave);

test("each user has their own width of the column", async () => {
  const key = `local.chats.menu.width.${ME}`;
  setLocalConfig(key, 300);
  draw(
    <MenuPane>
      <p>menu</p>
      <p>chat</p>
    </MenuPane>,
  );
  const width = () => stage.querySelector("p")?.offsetWidth;
  expect(width()).toBe(190);
  await enter();
  await vi.waitFor(() => expect(width()).toBe(300));

  const seam = stage.querySelector("[role=separator]");
  seam?.dispatchEvent(new KeyboardEvent("keydown", { key: "ArrowRight", bubbles: true }));
  await vi.waitFor(() => expect(width()).toBe(310));
  expect(getLocalConfig(key)).toBe(310);
});
