/**
 * Desktop services and child windows by themselves, for a page that has nothing but the bridge.
 * Bundled and loaded by the tests; no part of the application.
 */
import config from "@/config";
import { events } from "@/core/events";
import { platform } from "@/platform";
import * as windows from "@/window-bridge";

const desktop = { ...windows, ...platform.modules, config, events, platform };

export type DesktopPage = typeof desktop;

declare global {
  var desktopPage: DesktopPage;
}
globalThis.desktopPage = desktop;
