/** The chats of a main window. */
import "@/core/files/file-menus";
import "./im-server/extension-operations";
import "./im-server/extension-queries";
import { initIMNotice } from "./im-notice";
import "./im-server";
import { initImUI } from "./im-ui";

/** Once, when the window starts. */
export function initIM(): void {
  initImUI();
  initIMNotice();
}
