/*
 * Builds the menu bar with an empty homepage and a configured community address, then checks the
 * title, the help menu and the address that a click opens.
 */
import type { MenuItemConstructorOptions } from "electron";
import { expect, test, vi } from "vitest";
import { LangHelper } from "@/utils/lang-helper";
import { buildAppMenuTemplate, type MenuActions } from "./application-menu";

const getSubmenu = ({ submenu }: MenuItemConstructorOptions = {}): MenuItemConstructorOptions[] =>
  Array.isArray(submenu) ? submenu : [];

test("the help menu only contains links that are configured", () => {
  const openAddress = vi.fn();
  const actions: MenuActions = {
    createMainWindow: vi.fn(),
    quit: vi.fn(),
    reload: vi.fn(),
    toggleFullscreen: vi.fn(),
    toggleDeveloperTool: vi.fn(),
    openAddress,
  };
  const facts = { displayName: "Tavrix", homepage: "", communityAddress: "https://forum.test/" };
  // There is no text for "app.title", so the first menu has to fall back to the display name.
  const lang = new LangHelper("en", { "menu.community": "Community" });
  const menu = buildAppMenuTemplate({ ...facts, lang }, actions);
  const help = getSubmenu(menu.at(-1));
  expect(menu[0]?.label).toBe("Tavrix");
  expect(help.map(({ label }) => label)).toEqual(["Community"]);
  // The handler ignores the arguments that Electron's type demands, so it is called without them.
  // A missing item fails the test.
  Reflect.apply(help[0]?.click ?? expect.fail, null, []);
  expect(openAddress).toHaveBeenCalledWith("https://forum.test/");
});
