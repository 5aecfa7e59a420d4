/** The chats of a main window. */
import { asStop, type Stop } from "@/core/events";
import "@/core/files/file-menus";
import "./im-server/extension-operations";
import "./im-server/extension-queries";
import { initIMNotice } from "./im-notice";
import "./im-server";
import { initImUI } from "./im-ui";

/** Once, when the window starts. */
export const initIM = (): Stop => asStop(initImUI(), initIMNotice());
