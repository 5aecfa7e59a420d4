import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import { events } from "@/core/events";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { MessageChoice, type SelectionState } from "@/views/chats/selection-context";

export interface MultiSelection {
  readonly state: SelectionState;
  readonly end: () => void;
}

export default function useMultiSelection(gid: string): MultiSelection {
  const [choice, setChoice] = useState<MessageChoice | null>(null);
  const end = useCallback(() => setChoice(null), []);
  const state = useMemo(() => {
    const startMultiSelection = (messageID?: number): void =>
      setChoice(new MessageChoice(messageID === undefined ? [] : [messageID]));
    return { choice, startMultiSelection };
  }, [choice]);
  useEffect(() => {
    if (!choice) return undefined;
    const isChosen = ({ id }: ChatMessage): boolean => choice.chosen.has(id);
    const release = chatMessagesStore.keepWhile(isChosen);
    const messages = chatMessagesStore.subscribeAny((changed) => {
      for (const message of changed) {
        if (message.deleted && isChosen(message)) choice.toggle(message.id);
      }
    });
    // End the selection when the user replies to a message or mentions somebody, because that needs
    // the send box.
    const content = onSendContentToChat(gid, end);
    return () => {
      release();
      chatMessagesStore.unsubscribe(messages);
      events.off(content);
    };
  }, [choice, gid, end]);
  return { state, end };
}

/** Returns the ids of the selected messages. Updated with each change. */
export const useChosen = (choice: MessageChoice): ReadonlySet<number> =>
  useSyncExternalStore(
    useCallback((listener) => choice.subscribe(listener), [choice]),
    () => choice.chosen,
  );
