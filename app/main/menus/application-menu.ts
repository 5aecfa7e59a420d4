/** Templates of the macOS menu bar and dock menu. */
import type { MenuItemConstructorOptions } from "electron";
import type { LangHelper } from "@/utils/lang-helper";

type Item = MenuItemConstructorOptions;

/**
 * What the menus can't leave to Electron. Items with a role get their behaviour from Electron, the
 * others call one of these.
 */
export interface MenuActions {
  createMainWindow(): void;
  quit(): void;
  reload(): void;
  toggleFullscreen(): void;
  toggleDeveloperTool(): void;
  openAddress(address: string): void;
}

/**
 * An empty communityAddress hides its item in the help menu. An empty homepage does so only if the
 * language has no "app.homepage" of its own.
 */
interface MenuFacts {
  lang: LangHelper;
  displayName: string;
  homepage: string;
  communityAddress: string;
}

/**
 * The same object stands in several submenus, so a change to it would show up in all of them.
 */
const separator: Item = { type: "separator" };

/**
 * The second argument of each text is the fallback for a language that lacks the key.
 */
export function buildDockMenuTemplate(
  lang: LangHelper,
  { createMainWindow }: Pick<MenuActions, "createMainWindow">,
): Item[] {
  return [
    { label: lang.string("menu.createNewWindow", "Create window..."), click: createMainWindow },
    {
      role: "window",
      label: lang.string("menu.window", "Window"),
      submenu: [{ role: "close", label: lang.string("menu.close", "Close") }],
    },
  ];
}

/**
 * Only returns data and needs Electron just for types, so it can be tested without a running
 * application. The caller has to turn the template into a menu.
 */
export function buildAppMenuTemplate(
  { lang, displayName, homepage, communityAddress }: MenuFacts,
  actions: MenuActions,
): Item[] {
  // A language can bring its own homepage, and the configured one is the fallback. The click and
  // the filter of the help menu both use this result.
  const website = lang.string("app.homepage", homepage);
  // The order has to match the list of addresses in the filter of the help menu, which pairs them
  // by index. With website "" and a community address, index 0 is dropped and index 1 stays.
  const links: Item[] = [
    { label: lang.string("menu.website"), click: () => actions.openAddress(website) },
    { label: lang.string("menu.community"), click: () => actions.openAddress(communityAddress) },
  ];
  // macOS uses the first entry as the application menu, so it has to stay in front. The roles in
  // the edit menu also make shortcuts such as Command+C work in text fields of the pages.
  return [
    {
      label: lang.string("app.title", displayName),
      submenu: [
        { label: lang.string("menu.about"), role: "about" },
        separator,
        { label: "Services", submenu: [] },
        separator,
        { label: lang.string("menu.hideCurrentWindow"), accelerator: "Command+H", role: "hide" },
        {
          label: lang.string("menu.hideOtherWindows"),
          accelerator: "Command+Shift+H",
          role: "hideOthers",
        },
        { label: lang.string("menu.showAllWindows"), role: "unhide" },
        separator,
        { label: lang.string("menu.quit"), accelerator: "Command+Q", click: actions.quit },
      ],
    },
    {
      label: lang.string("menu.edit"),
      submenu: [
        { label: lang.string("menu.undo"), accelerator: "Command+Z", role: "undo" },
        separator,
        { label: lang.string("menu.cut"), accelerator: "Command+X", role: "cut" },
        { label: lang.string("menu.copy"), accelerator: "Command+C", role: "copy" },
        { label: lang.string("menu.paste"), accelerator: "Command+V", role: "paste" },
        { label: lang.string("menu.selectAll"), accelerator: "Command+A", role: "selectAll" },
      ],
    },
    {
      label: lang.string("menu.view"),
      submenu: [
        { label: lang.string("menu.reload"), accelerator: "Command+R", click: actions.reload },
        {
          label: lang.string("menu.toggleFullscreen"),
          accelerator: "Ctrl+Command+F",
          click: actions.toggleFullscreen,
        },
        {
          label: lang.string("menu.toggleDeveloperTool"),
          accelerator: "Alt+Command+I",
          click: actions.toggleDeveloperTool,
        },
      ],
    },
    {
      label: lang.string("menu.window"),
      submenu: [
        {
          label: lang.string("menu.createNewWindow"),
          accelerator: "Command+N",
          click: actions.createMainWindow,
        },
        { label: lang.string("menu.minimize"), accelerator: "Command+M", role: "minimize" },
        { label: lang.string("menu.close"), accelerator: "Command+W", role: "close" },
        separator,
        { label: lang.string("menu.bringAllToFront"), role: "front" },
      ],
    },
    {
      label: lang.string("menu.help"),
      // Items without a configured address are hidden.
      submenu: links.filter((_, index) => [website, communityAddress][index] !== ""),
    },
  ];
}
