/** A menu as somebody draws it: a page, or the desktop's panel for a tray icon. */
export interface MenuItemView {
  /** Given back when a person chooses the item. */
  command: number;
  kind: "normal" | "separator" | "checkbox" | "radio" | "submenu";
  label: string;
  isEnabled: boolean;
  isChecked: boolean;
  /** As people know it: "Ctrl+C". */
  shortcut: string;
  items: MenuItemView[];
}
