import { Extension } from "./base-extension";
import type { ExtensionData } from "./extension-data";
import type { ExtensionPackage } from "./package";

/** The record of an extension that only consists of code. */
export class PluginExtension extends Extension {
  constructor(manifest: ExtensionPackage, data?: ExtensionData | null) {
    super(manifest, data);
    if (!this.isPlugin) {
      throw new Error(`Cannot create a plugin extension from the type '${this.type}'.`);
    }
    if (this.hasModule || !this.isComplete) return;
    this.pkg.main = "index.js";
    this.addError(
      "main",
      'The main attribute must be set when the extension type is plugin, set to "index.js" temporarily.',
    );
  }
}

export default PluginExtension;
