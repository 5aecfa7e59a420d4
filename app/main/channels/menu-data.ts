import type { Menu, MenuItem } from "electron";
import type { MenuItemData } from "@/constants/channel-data";

function describeItem({
  id,
  role,
  label,
  type,
  enabled,
  visible,
  ...item
}: MenuItem): MenuItemData {
  return {
    id,
    role,
    label,
    type,
    enabled,
    visible,
    checked: item.checked,
    accelerator: item.accelerator ?? undefined,
    submenu: item.submenu && describeMenu(item.submenu),
  };
}

/** Converts a built menu to plain data, including the default labels of roles. */
export const describeMenu = (menu: Menu): MenuItemData[] => menu.items.map(describeItem);
