import { isRecord } from "@/utils/is-record";
import { Extension } from "./base-extension";
import type { ExtensionData } from "./extension-data";
import type { ExtensionPackage } from "./package";
import { Theme } from "./theme";

/** The record of a package of themes. */
export class ThemeExtension extends Extension {
  readonly themes: readonly Theme[];

  constructor(manifest: ExtensionPackage, data?: ExtensionData | null) {
    super(manifest, data);
    if (!this.isTheme) {
      throw new Error(`Cannot create a theme extension from the type '${this.type}'.`);
    }
    const { themes } = this.pkg;
    const descriptions = Array.isArray(themes) ? themes.filter(isRecord) : [];
    this.themes = descriptions.map((description) => new Theme(description, this));
    if (descriptions.length > 0 || !this.isComplete) return;
    this.addError(
      "themes",
      'At least one theme must be set with "themes" attribute in package.json for theme extension.',
    );
  }

  getTheme(name: string): Theme | undefined {
    return this.themes.find((theme) => theme.name === name);
  }
}

export default ThemeExtension;
