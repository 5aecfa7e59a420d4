/** Menus that are displayed in a child window, but act in this one. */
import { onDisplayShow } from "@/components/display";
import { getContextMenuItems } from "@/core/context-menu";
import platform from "@/platform";
import { setRoutePath } from "./router";
import { openUrl } from "./url";

type Item = ReturnType<typeof getContextMenuItems>[number];

const showWindow = (): void => {
  platform.call("ui.showAndFocusWindow").catch(console.warn);
};

/** Some menu items wait for the server before they open a dialog. */
const DIALOG_DELAY = 5000;

/** Brings this window to the front if a dialog opens in it. */
function followDialogs(): void {
  const subscription = onDisplayShow(({ plugName }) => {
    if (plugName === "modal") showWindow();
  });
  setTimeout(() => subscription.unsubscribe(), DIALOG_DELAY);
}

function follow(url: string): void {
  if (url.startsWith("#/")) {
    showWindow();
    setRoutePath(url);
  } else openUrl(url);
}

function actHere({ click, onClick, href, url = href, ...item }: Item): Item {
  if (!click && !onClick && !url) return item;
  return {
    ...item,
    click(chosen, place, event) {
      followDialogs();
      if (url) follow(url);
      return click ? click(chosen, place, event) : onClick?.(event);
    },
  };
}

/**
 * Returns the items of a menu. Links are replaced by click handlers, because child windows can't
 * open them.
 */
export const getMenuItemsForChild: typeof getContextMenuItems = (target, context) =>
  getContextMenuItems(target, context).map(actHere);
