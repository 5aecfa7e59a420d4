/*
 * Opens a modal with a message list that is filled with the given messages directly. The caller's
 * options are spread last, so they can replace every default, including the id and the content.
 */
import type { LayerCallback } from "@/components/display";
import { type ModalOptions, showModal } from "@/components/modal";
import type { ChatMessage } from "@/core/im/chat-message";
import { lang } from "@/core/lang";
import MessageList from "@/views/chats/message-list";

/**
 * Serves both as the id of the modal and as its class name, so a change also affects styles that
 * use the class.
 */
const ID = "app-messages-preview-dialog";
/**
 * Defined once outside the function, so each preview passes the same object to the list items.
 */
const ITEMS = { ignoreStatus: true, showDateDivider: false } as const;

/** Shows messages as they would appear in their chat. */
export const showMessagesPreviewDialog = (
  messages: readonly ChatMessage[],
  options?: ModalOptions | null,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      id: ID,
      className: ID,
      title: lang.string("chat.sendbox.toolbar.previewDraft"),
      rootClassName: "position-bottom",
      animation: "enter-from-bottom",
      style: { width: "65%", minWidth: 400 },
      actions: false,
      contentClassName: "box",
      content: (
        <MessageList
          className="user-selectable"
          messagesOrIndexes={messages}
          listItemProps={ITEMS}
        />
      ),
      ...options,
    },
    callback,
  );

export const MessagesPreviewDialog = { show: showMessagesPreviewDialog };

export default MessagesPreviewDialog;
