/** Installs and uninstalls extensions, and switches them on and off. */
export { saveExtensionData } from "@/exts/extensions-db";
export { reloadDevExtension } from "./dev-package";
export { setExtensionDisabled, setExtensionEnabled } from "./start";
