import { ListenerSet } from "@/utils/listener-set";

/** Called when the code of an extension has been loaded, and before it is stopped. */
export const codeChanges = new ListenerSet<
  [extension: { readonly hasReplaceViews: boolean; hasModuleMethod(name: string): boolean }]
>();
