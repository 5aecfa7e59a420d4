/** Views that are available to extensions. They are the same ones that the window uses. */
import common from "@/views/common/external";
import index from "@/views/index/external";
import login from "@/views/login/external";
import main from "@/views/main/external";

declare global {
  var externalViews: Readonly<Record<string, Readonly<Record<string, unknown>>>>;
}
globalThis.externalViews = { common, index, login, main };

export default globalThis.externalViews;
