import { AppExtension } from "@/exts/app-extension";
import { getAppExts } from "@/exts/exts";
import useExtensionChanges from "./use-extension-changes";

/** Returns the apps that have items of their own on the navbar. */
export default function useAppExts(): readonly AppExtension[] {
  useExtensionChanges(
    (extension) =>
      extension instanceof AppExtension && (extension.pinnedOnMenu || extension.canPinnedOnMenu),
  );
  return getAppExts().filter(
    ({ isFixed, hidden, disabled, pinnedOnMenu }) =>
      pinnedOnMenu && !isFixed && !hidden && !disabled,
  );
}
