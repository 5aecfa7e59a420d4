/** Menu items for links and emoji, which occur in many menus. */
import { lang } from "@/core/lang";
import { callDesktopService, hasDesktopService } from "@/utils/desktop-services";
import { elementOf } from "@/utils/event-target";
import { isWebAddress } from "@/utils/html-helper";
import { limitStringLength } from "@/utils/string-helper";
import type { MenuContext } from ".";
import type { ContextMenuItem } from "./items";

const WRITE_TEXT = "clipboard.writeText";
const MAX_SHOWN_TEXT = 25;

/** The text that is selected in the window of the event. */
export const selectedText = (context: MenuContext): string =>
  (targetOf(context)?.ownerDocument ?? document).getSelection()?.toString().trim() ?? "";

const addressOf = (element: Element | null): string | null => element?.getAttribute("href") ?? null;

export const targetOf = ({ event }: MenuContext): Element | null => elementOf(event?.target);

/** Returns the address in the context, or that of the link under the pointer. */
export function linkOf(context: MenuContext): string {
  const target = targetOf(context);
  const address =
    context.options?.url ??
    context.url ??
    addressOf(target) ??
    addressOf(target?.parentElement ?? null);
  return String(address ?? "").trim();
}

/** Adds an item that copies the link's text if it differs from its address. */
function copyTextItem(context: MenuContext, url: string): ContextMenuItem {
  const id = "copy-selected-text";
  const target = targetOf(context);
  const text =
    selectedText(context) || target?.textContent?.trim() || target?.getAttribute("title") || "";
  // A hidden item with the same id suppresses the general one for selected text.
  if (!text || text === url || text === url.replace(/\/$/, "")) return { id, hidden: true };
  const shown = limitStringLength(text, MAX_SHOWN_TEXT, "…");
  return {
    id,
    label: lang.format("common.copyFormat", shown),
    icon: "mdi-content-copy",
    click: () => void callDesktopService(WRITE_TEXT, text),
  };
}

export function createLinkItems(context: MenuContext): ContextMenuItem[] {
  const url = linkOf(context);
  if (!isWebAddress(url)) return [];
  const open: ContextMenuItem = {
    id: "open-link",
    label: lang.string("common.openLink"),
    icon: "mdi-open-in-new",
    click: () => void callDesktopService("ui.openExternal", url),
  };
  if (!hasDesktopService(WRITE_TEXT)) return [open];
  const copy: ContextMenuItem = {
    id: "copy-link",
    label: lang.string("common.copyLink"),
    icon: "mdi-link",
    click: () => void callDesktopService(WRITE_TEXT, url),
  };
  return [copyTextItem(context, url), open, copy];
}

export function createEmojiItems({ emoji }: MenuContext): ContextMenuItem[] {
  if (!emoji || !hasDesktopService(WRITE_TEXT)) return [];
  return [
    {
      id: "copy-emoticon",
      icon: "mdi-emoticon-outline",
      label: lang.string("common.copy"),
      click: () => void callDesktopService(WRITE_TEXT, emoji),
    },
  ];
}
