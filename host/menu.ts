/** The `Menu` module. Context menus are drawn by the page, tray menus by the desktop's panel. */
import type * as Electron from "electron";
import { BrowserWindow } from "./browser-window";
import type { Calls } from "./electron-types";
import { hostCalls, type MessageEvent } from "./ipc-main";
import { findRole } from "./menu-roles";
import type { MenuItemView } from "./menu-view";

type ItemOptions = Electron.MenuItemConstructorOptions;

const kinds = ["normal", "separator", "checkbox", "radio", "submenu"] as const;
let lastCommand = 0;

const describeShortcut = (accelerator = ""): string =>
  accelerator.replace(/\b(CommandOrControl|CmdOrCtrl|Control)\b/i, "Ctrl");

export class MenuItem {
  readonly commandId = ++lastCommand;
  readonly id?: string;
  readonly role?: string;
  readonly type: MenuItemView["kind"];
  readonly accelerator?: string;
  readonly submenu?: Menu;
  label: string;
  toolTip: string;
  enabled: boolean;
  visible: boolean;
  checked: boolean;
  readonly #click: ItemOptions["click"];

  constructor(options: ItemOptions) {
    const { submenu, type = submenu ? "submenu" : "normal" } = options;
    const role = findRole(options.role);
    const kind = kinds.find((known) => known === type);
    if (!kind) throw new Error(`Unknown menu item type: ${type}`);
    if (kind === "submenu" && !submenu) throw new Error("Invalid submenu");
    this.id = options.id;
    this.role = options.role?.toLowerCase();
    this.type = kind;
    this.accelerator = options.accelerator ?? role?.accelerator;
    if (submenu instanceof Menu) this.submenu = submenu;
    else if (Array.isArray(submenu)) this.submenu = Menu.buildFromTemplate(submenu);
    this.label = options.label ?? role?.label ?? "";
    this.toolTip = options.toolTip ?? "";
    this.enabled = options.enabled ?? true;
    this.visible = options.visible ?? true;
    this.checked = options.checked ?? false;
    this.#click = options.click;
  }

  /** Runs the item's action. */
  click(event: object = {}, window: BrowserWindow | null = BrowserWindow.getFocusedWindow()): void {
    if (this.type === "checkbox") this.checked = !this.checked;
    const role = findRole(this.role);
    if (role) {
      if (window) role.run(window);
    } else if (this.#click)
      Reflect.apply(this.#click, undefined, [this, window ?? undefined, event]);
  }

  describe(): MenuItemView {
    return {
      command: this.commandId,
      kind: this.type,
      label: this.label,
      isEnabled: this.enabled,
      isChecked: this.checked,
      shortcut: describeShortcut(this.accelerator),
      items: this.submenu?.describe() ?? [],
    };
  }
}

interface OpenMenu {
  id: number;
  menu: Menu;
  window: BrowserWindow;
  callback?: () => void;
}
/** The open menu of each page. */
const openMenus = new WeakMap<object, OpenMenu>();
let lastPopup = 0;

export class Menu {
  readonly items: MenuItem[] = [];

  static buildFromTemplate(template: (ItemOptions | Electron.MenuItem)[]): Menu {
    const menu = new Menu();
    menu.items.push(
      ...template.map((item) =>
        item instanceof MenuItem ? item : new MenuItem(item as ItemOptions),
      ),
    );
    return menu;
  }

  /** Application windows are frameless and have no menu bar. */
  static setApplicationMenu(_menu: object | null): void {}

  describe(): MenuItemView[] {
    return this.items.filter(({ visible }) => visible).map((item) => item.describe());
  }

  /** Finds an item by its command, including submenus. */
  findCommand(command: number): MenuItem | undefined {
    for (const item of this.items) {
      const found = item.commandId === command ? item : item.submenu?.findCommand(command);
      if (found) return found;
    }
    return undefined;
  }

  /** Opens at the pointer if no position is given. */
  popup({ window: wanted, x, y, callback }: Electron.PopupOptions = {}): void {
    const window = wanted
      ? BrowserWindow.getAllWindows().find((known: object) => known === wanted)
      : BrowserWindow.getFocusedWindow();
    if (!window) throw new TypeError("There is no window for the menu.");
    const { webContents } = window;
    openMenus.get(webContents)?.callback?.();
    const id = ++lastPopup;
    openMenus.set(webContents, { id, menu: this, window, callback });
    const place = x === undefined || y === undefined ? null : { x, y };
    webContents.send("host:show-menu", id, this.describe(), place);
  }
}

async function handleMenuClosed(
  { sender }: MessageEvent,
  id: number,
  command: number | null,
  isFromFrame: boolean,
): Promise<void> {
  const open = openMenus.get(sender);
  if (open?.id !== id) return;
  openMenus.delete(sender);
  const item = command === null ? undefined : open.menu.findCommand(command);
  // Commands such as "Cut" go to whatever has the focus.
  if (item && isFromFrame) await sender.frames.whenFocused();
  if (item?.enabled) item.click({}, open.window);
  open.callback?.();
}
hostCalls.on("host:menu-closed", handleMenuClosed);

Menu satisfies Calls<Pick<typeof Electron.Menu, "buildFromTemplate" | "setApplicationMenu">>;
