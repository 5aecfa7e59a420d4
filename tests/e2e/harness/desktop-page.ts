/**
 * The desktop services and child windows without any interface. Tests load this bundle into an
 * empty page.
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
