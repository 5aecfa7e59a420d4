import type { SettingValues } from "@/core/profile/user-config";
import { defaultUserConfig } from "@/core/profile/user-default-config";

/** Belongs to this machine, not to the account. */
export const ZOOM_FACTOR = "local.ui.zoomFactor";

/** Keys of the defaults that hold no choice of settings but what people have made, or the program. */
const KEPT: ReadonlySet<string> = new Set([
  "version",
  "lastChangeTime",
  "ui.chat.contacts.order.role",
  "ui.chat.contacts.order.dept",
  "ui.chat.contacts.categories",
  "ui.chat.contacts.category.default",
  "ui.chat.groups.categories",
  "ui.chat.groups.category.default",
]);

export const getDefaults = (): SettingValues =>
  structuredClone(
    Object.fromEntries(Object.entries(defaultUserConfig).filter(([key]) => !KEPT.has(key))),
  );

/** What differs: everything else may have been changed on another device meanwhile. */
export const findChanges = (before: SettingValues, after: SettingValues): SettingValues =>
  Object.fromEntries(
    Object.entries(after).filter(
      ([key, value]) => JSON.stringify(value) !== JSON.stringify(before[key]),
    ),
  );
