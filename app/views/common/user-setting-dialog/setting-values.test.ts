import { expect, test } from "vitest";
import { defaultUserConfig } from "@/core/profile/user-default-config";
import { findChanges, getDefaults } from "./setting-values";

const opening = {
  ...structuredClone<Record<string, unknown>>(defaultUserConfig),
  lastChangeTime: 1_700_000_000_000,
  "ui.notify.enableSound": false,
  "ui.chat.groups.categories": { a: { order: 1 } },
  "ui.chat.groups.category.default": "Mine",
  "local.ui.zoomFactor": "1.2",
};

test.each<[string, object, object]>([
  ["nothing", {}, {}],
  ["a setting that was changed and changed back", { "ui.notify.enableSound": false }, {}],
  ["one", { "ui.app.onClose": "close" }, { "ui.app.onClose": "close" }],
  ["all settings were reset to their defaults", getDefaults(), { "ui.notify.enableSound": true }],
])("only changed settings are saved: %s", (_, typed, changes) => {
  expect(findChanges(opening, { ...opening, ...typed })).toEqual(changes);
});
