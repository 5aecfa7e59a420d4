/** A menu item as plain data, for the page or panel that draws it. */
export interface MenuItemView {
  /** Identifies the item when the user chooses it. */
  command: number;
  kind: "normal" | "separator" | "checkbox" | "radio" | "submenu";
  label: string;
  isEnabled: boolean;
  isChecked: boolean;
  /** For example "Ctrl+C". */
  shortcut: string;
  items: MenuItemView[];
}
