/*
 * Shows the number of selected messages and the buttons to share or copy them or to cancel.
 * Sharing and copying look up the messages in the store at the moment of the click and then end
 * the selection. Ids that the store's cache no longer holds are left out, and the rest is sorted
 * by id, so 12, 5, 9 become 5, 9, 12. While the bar is mounted, Escape anywhere in the surrounding
 * chat also ends the selection.
 */
import { useEffect, useRef } from "react";
import Button from "@/components/button";
import { isComposing } from "@/components/keys";
import { showToast } from "@/components/messager";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { copyMessages } from "@/core/im/im-ui/copy-messages";
import { canCopy } from "@/core/im/im-ui/menu-helper";
import { showLate } from "@/views/common/show-late";
import useLang from "@/views/common/use-lang";
import "./selection-buttons.css";

export interface SelectionButtonsProps {
  /** Ids of the selected messages. */
  chosen: ReadonlySet<number>;
  endMultiSelection: () => void;
}

/** Returns the messages in the order in which they were sent. */
const findMessages = (chosen: ReadonlySet<number>): readonly ChatMessage[] =>
  [...chosen].sort((a, b) => a - b).flatMap((id) => chatMessagesStore.peekCacheItem(id) ?? []);

/** Actions for the selected messages. Replaces the send box. */
export default function SelectionButtons({ chosen, endMultiSelection }: SelectionButtonsProps) {
  const [lang] = useLang();
  const barRef = useRef<HTMLDivElement>(null);
  // Runs on mount and again whenever endMultiSelection is a different function, which includes the
  // focus step. A caller that passes a new function on each render would therefore repeat it.
  useEffect(() => {
    const { current: bar } = barRef;
    // The listener is on the whole chat rather than the bar, because the focus may stay in the
    // message list, where the bar would never receive the key.
    const chat = bar?.closest<HTMLElement>(".app-chat");
    // Take the focus from the removed send box, but not from a message.
    if (!document.activeElement?.closest(".app-message-list")) bar?.focus();
    const pressKey = (event: KeyboardEvent): void => {
      // Leaves Escape alone if something inside the chat has already handled it, or if it belongs
      // to an input method that is composing text.
      if (event.key !== "Escape" || event.defaultPrevented || isComposing(event)) return;
      endMultiSelection();
    };
    chat?.addEventListener("keydown", pressKey);
    return () => chat?.removeEventListener("keydown", pressKey);
  }, [endMultiSelection]);

  const share = (): void => {
    // The dialog's code is only loaded on this click; showLate gets the promise of the module
    // together with the messages.
    showLate(import("@/views/chats/chat-share-dialog"), findMessages(chosen));
    endMultiSelection();
  };
  const copy = (): void => {
    copyMessages(findMessages(chosen));
    endMultiSelection();
    showToast(lang.string("common.copied"), { type: "success", autoHide: true });
  };
  // With nothing selected, sharing and copying are disabled, but cancelling still works, so the
  // user can always leave this mode.
  const disabled = chosen.size === 0;
  return (
    <div ref={barRef} className="app-chat-selection dock" tabIndex={-1}>
      <span className="muted" role="status">
        {`${lang.string("chat.invite.choosed")} (${chosen.size})`}
      </span>
      <div className="app-chat-selection-buttons">
        <Button
          icon="mdi-share-all-outline"
          label={lang.string("chat.share")}
          disabled={disabled}
          onClick={share}
        />
        {canCopy() && (
          <Button
            icon="mdi-content-copy"
            label={lang.string("common.copy")}
            disabled={disabled}
            onClick={copy}
          />
        )}
        <Button
          icon="mdi-cancel"
          label={lang.string("chat.sidebar.cancelSelection")}
          onClick={endMultiSelection}
        />
      </div>
    </div>
  );
}
