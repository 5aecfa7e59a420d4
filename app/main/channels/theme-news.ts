import { nativeTheme, systemPreferences, type WebContents } from "electron";
import { remoteEvents } from "@/constants/remote-events";

const readers = new Set<WebContents>();
let isSubscribed = false;

function tellReaders(): void {
  for (const page of readers) {
    page.send(
      remoteEvents.SYSTEM_PREFERENCES_APPLE_INTERFACE_THEME_CHANGED_NOTIFICATION,
      nativeTheme.shouldUseDarkColors,
    );
  }
}

/** Notifies the page of every change of the macOS theme. */
export function subscribeToTheme(page: WebContents): void {
  if (!isSubscribed) {
    systemPreferences.subscribeNotification("AppleInterfaceThemeChangedNotification", tellReaders);
    isSubscribed = true;
  }
  if (readers.has(page)) return;
  readers.add(page);
  page.once("destroyed", () => readers.delete(page));
}
