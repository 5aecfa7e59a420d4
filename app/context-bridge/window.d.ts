import type { localAPI as LocalAPI } from "./local-api";
import type { shellAPI as ShellAPI } from "./shell-api";
import type { tavoAPI as TavoAPI } from "./tavo-api";

declare global {
  /** Available in every page of the application, also in child windows. */
  interface Window {
    readonly shellAPI: typeof ShellAPI;
    readonly localAPI: typeof LocalAPI;
    readonly tavoAPI: typeof TavoAPI;
  }
  const shellAPI: typeof ShellAPI;
  const localAPI: typeof LocalAPI;
  const tavoAPI: typeof TavoAPI;
}
