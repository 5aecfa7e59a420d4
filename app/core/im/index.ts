import { asStop, type Stop } from "@/core/events";
import "@/core/files/file-menus";
import "./im-server/extension-operations";
import "./im-server/extension-queries";
import { initIMNotice } from "./im-notice";
import "./im-server";
import { initImUI } from "./im-ui";

/** Must only be called once per main window. */
export const initIM = (): Stop => asStop(initImUI(), initIMNotice());
