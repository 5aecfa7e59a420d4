/** Keys for sending, new lines, deleting and indenting. The mention list receives keys first. */
import { baseKeymap } from "@tiptap/pm/commands";
import { keydownHandler } from "@tiptap/pm/keymap";
import { Plugin } from "@tiptap/pm/state";
import type { RefObject } from "react";
import { isComposing } from "@/components/keys";
import { indentCode } from "./lines";

const SEND_DELAY = 10;

const KEYS = {
  // The extension for these keys would delete the line break before an empty last line on Delete.
  ...baseKeymap,
  // The browser selects everything.
  "Mod-a": () => false,
  // The standard shortcuts for formats have no effect, because messages are sent as plain text and,
  // for example, the numbers of a list would be lost.
  ...Object.fromEntries(
    [
      ...["b", "B", "i", "I", "e", "Shift-s", "Shift-b", "Shift-7", "Shift-8"],
      ...["Alt-c", "Alt-1", "Alt-2", "Alt-3", "Alt-4", "Alt-5", "Alt-6"],
    ].map((key) => [`Mod-${key}`, () => true]),
  ),
};

interface Properties {
  sendShortcut?: string;
  handleSendButtonClick?: () => unknown;
}

/** Always uses the latest properties. */
export function handleKeys(latest: RefObject<Properties>): Plugin {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const sendNow = (): void => {
    clearTimeout(timer);
    timer = undefined;
    latest.current.handleSendButtonClick?.();
  };
  /** Sends before further input, which belongs to the next message. */
  const sendBeforeInput = (): void => {
    if (timer !== undefined) sendNow();
  };
  const send = (): boolean => {
    timer = setTimeout(sendNow, SEND_DELAY);
    return true;
  };
  return new Plugin({
    view: () => ({ destroy: () => clearTimeout(timer) }),
    props: {
      handleKeyDown(view, event) {
        sendBeforeInput();
        if (isComposing(event)) return false;
        const { sendShortcut = "Enter" } = latest.current;
        const sendKey = sendShortcut.replaceAll("Option", "Alt").replaceAll("+", "-");
        return keydownHandler({ ...KEYS, [sendKey]: send, Tab: indentCode })(view, event);
      },
      // Some input, such as emoji of the system, comes without keys.
      handleDOMEvents: { beforeinput: sendBeforeInput },
    },
  });
}
