import { getExtensionAPINameList, registerExtensionAPI } from "@/exts/extension-api";
import { type CheckedExtension, connectExtsRuntime } from "@/exts/exts-runtime";
import {
  callExtensionAPI,
  checkExtensionAPIPermission,
  evalCodeFromFile,
  extensionRequire,
} from "@/exts/vext";

/** Connects the real permission checks and code loader to extensions that only exist in the test. */
export function connectTestExtensions() {
  const extensions = new Map<string, CheckedExtension>();
  connectExtsRuntime({
    registerExtensionAPI,
    getExtensionAPINameList,
    extensionRequire,
    checkExtensionAPIPermission,
    callExtensionAPI,
    evalCodeFromFile,
    exts: { getExt: (name) => extensions.get(name) },
  });
  /** Adds an extension, and returns the names of the errors that it gets. */
  return (name: string, facts: Partial<CheckedExtension> = {}): string[] => {
    const errors: string[] = [];
    extensions.set(name, {
      name,
      proxy: { name },
      available: true,
      buildIn: undefined,
      isRemote: false,
      usesPermissions: [],
      addAccountError: (aspect) => errors.push(aspect),
      ...facts,
    });
    return errors;
  };
}
