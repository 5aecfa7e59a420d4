import { ListenerSet } from "@/utils/listener-set";

/** Called when the code of an extension has been loaded, and before it is stopped. */
export const codeChanges = new ListenerSet<
  [extension: { hasModuleMethod(name: string): boolean }]
>();
