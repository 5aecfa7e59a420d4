/** Registers what extensions can use of the client, except what other modules register themselves. */
import { registerExtensionAPI } from "@/exts/extension-api";
import type { CallingExtension } from "@/utils/extension-runtime";
import { environment, page } from "./environment";
import { hooks } from "./hooks";

/** Must be called once per main window, before the first extension is loaded. */
export function registerExtensionAPIs(): void {
  registerExtensionAPI([
    ...page,
    ...hooks,
    {
      name: "ext.getExtension",
      level: 0,
      // Called with the extension's own restricted view.
      func(this: CallingExtension) {
        return this;
      },
    },
    ...environment,
  ]);
}
