/** How extensions reach the user: notifications, badges and a request for attention. */
import type { AppExtension } from "@/exts/app-extension";
import { getAppExt, triggerExtensionChange } from "@/exts/exts";

/** Sets the number in the badge of an app. */
export function updateNoticeBadge(appOrName: AppExtension | string, count: number): void {
  const app = typeof appOrName === "string" ? getAppExt(appOrName) : appOrName;
  if (!app) return;
  app.noticeCount = count;
  app.saveData();
  triggerExtensionChange(app);
}
