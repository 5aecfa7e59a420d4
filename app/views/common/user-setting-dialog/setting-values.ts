import type { SettingValues } from "@/core/profile/user-config";
import { defaultUserConfig } from "@/core/profile/user-default-config";

/** Saved on this computer, not in the account. */
export const ZOOM_FACTOR = "local.ui.zoomFactor";

/**
 * Keys that aren't reset to their defaults, because they contain the user's own order and
 * categories or internal data.
 */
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

/**
 * Returns only the changed settings, because others may have been changed on another device in the
 * meantime.
 */
export const findChanges = (before: SettingValues, after: SettingValues): SettingValues =>
  Object.fromEntries(
    Object.entries(after).filter(
      ([key, value]) => JSON.stringify(value) !== JSON.stringify(before[key]),
    ),
  );
