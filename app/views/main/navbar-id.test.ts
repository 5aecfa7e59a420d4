/*
 * Checks which navbar id getNavbarID derives from a route, for a navbar with and without apps.
 */
import { expect, test } from "vitest";
import { getNavbarID } from "./navbar-id";

// Columns: route, id with apps, id without. In the row with %2F, the encoded slash stays inside
// the app's name instead of starting a menu.
test.each([
  ["#/chats/recents/5&7", "chats", "chats"],
  ["#/", "", ""],
  ["#/exts", "apps", "exts"],
  ["#/exts/extensions", "apps", "exts"],
  ["#/exts/app", "apps", "exts"],
  ["#/exts/app/home", "apps", "exts"],
  ["#/exts/app/files", "files", "exts"],
  ["#/exts/app/board/week", "board/week", "exts"],
  ["#/exts/app/@crm%2Fapp", "@crm/app", "exts"],
  ["#/exts/app/board?id=5", "board/?id=5", "exts"],
])("the selected navbar item for %s, with and without apps", (route, withApps, without) => {
  expect([getNavbarID(route, true), getNavbarID(route, false)]).toEqual([withApps, without]);
});
