/** Registers what extensions can use of the client, except what other modules register themselves. */
import { registerExtensionAPI } from "@/exts/extension-api";
import type { CallingExtension } from "@/utils/extension-runtime";
import { createComponentEntries, createHelperEntries } from "./components";
import { environment, page } from "./environment";
import { hooks } from "./hooks";
import { createLibraryEntries } from "./libraries";
import { createViewEntries } from "./views";

export { loadExtensionAPIs } from "./late-values";
export { provideViews, type ViewTableName } from "./views";

/** Must be called once per main window, before the first extension is loaded. */
export function registerExtensionAPIs(): void {
  registerExtensionAPI([
    ...page,
    ...createLibraryEntries(),
    ...createViewEntries(),
    ...createComponentEntries(),
    ...createHelperEntries(),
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
