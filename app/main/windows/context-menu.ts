/** Default context menus for pages without their own. */
import {
  type BrowserWindow,
  type ContextMenuParams,
  clipboard,
  Menu,
  type MenuItemConstructorOptions,
  type WebContents,
} from "electron";
import { mainLang } from "@/main/language";

interface ContextMenuOptions {
  /** Title of the inspection menu. */
  title(): string;
  /** The window in which the menu opens. */
  window(): BrowserWindow | null;
  editable?: boolean;
  selectable?: boolean;
}

type Click = Pick<ContextMenuParams, "isEditable" | "selectionText">;
type Item = MenuItemConstructorOptions;

/**
 * One object serves every separator, even twice in the same menu.
 */
const separator: Item = { type: "separator" };

/** Chooses the menu items for a click. */
export function buildContextMenu(
  click: Click,
  { editable = true, selectable = true }: Pick<ContextMenuOptions, "editable" | "selectable">,
  inspection: Item[],
): Item[] {
  const copy: Item = { role: "copy", label: mainLang.string("menu.copy") };
  const selectAll: Item = { role: "selectAll", label: mainLang.string("menu.selectAll") };
  if (click.isEditable) {
    // An empty list opens no menu at all, so switching off the editing menu also hides the
    // inspection items. Switching off the selection menu keeps them.
    if (!editable) return [];
    return [
      { role: "undo", label: mainLang.string("menu.undo") },
      separator,
      { role: "cut", label: mainLang.string("menu.cut") },
      copy,
      { role: "paste", label: mainLang.string("menu.paste") },
      separator,
      selectAll,
    ];
  }
  const hasSelection = selectable && click.selectionText !== "";
  return hasSelection ? [copy, selectAll, separator, ...inspection] : inspection;
}

function buildInspectionItems(
  contents: WebContents,
  title: string,
  { x, y }: ContextMenuParams,
): Item[] {
  // Read when the menu is built, so "Copy URL" yields the address at the time of the click even if
  // the page navigates while the menu is open.
  const url = contents.getURL();
  return [
    { label: title, enabled: false },
    {
      label: mainLang.string("debug.inspectElement"),
      // The coordinates are those of the click, so the inspector selects the element under the
      // pointer.
      click: () => contents.inspectElement(x, y),
    },
    { label: "Open dev tools", click: () => contents.openDevTools({ mode: "detach" }) },
    { label: "Copy URL", toolTip: url, click: () => void clipboard.writeText(url) },
  ];
}

export function bindContextMenu(contents: WebContents, options: ContextMenuOptions): void {
  // The items are built anew for each click, because title, address and position can differ.
  // Nothing opens if the list is empty or the window is gone.
  contents.on("context-menu", (_event, params) => {
    const items = buildContextMenu(
      params,
      options,
      buildInspectionItems(contents, options.title(), params),
    );
    const window = options.window();
    if (items.length > 0 && window) Menu.buildFromTemplate(items).popup({ window });
  });
}
