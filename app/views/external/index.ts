/** Views that are available to extensions. They are the same ones that the window uses. */
import { provideViews } from "@/exts/register-extension-api";

/** Not part of the start, because they contain nearly all views of the client. */
const tables = {
  chats: () => import("@/views/chats/external"),
  common: () => import("@/views/common/external"),
  index: () => import("@/views/index/external"),
  login: () => import("@/views/login/external"),
  main: () => import("@/views/main/external"),
  contacts: () => import("@/views/contacts/external"),
  exts: () => import("@/views/exts/external"),
};

declare global {
  /** The tables that have been loaded. */
  var externalViews: Record<string, Readonly<Record<string, unknown>>>;
}
globalThis.externalViews = {};

provideViews(async (name) => {
  const { default: table } = await tables[name]();
  globalThis.externalViews[name] = table;
  return table;
});

export default globalThis.externalViews;
