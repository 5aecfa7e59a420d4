import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import type { ChatMessage } from "@/core/im/chat-message";
import ChatControlsContext from "@/views/chats/chat-controls";
import { chatControls } from "@/views/chats/chat-controls/controls";
import MessageView from "@/views/chats/message-view";

/** Shows a message in a dialog if it is too old to scroll to. */
export const showMessageInDialog = (
  message: ChatMessage | number,
  cgid?: string,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      // The id prevents a second dialog after a double click.
      id: `messageView-${typeof message === "number" ? message : message.id}`,
      className: "app-chat-message-view-dialog",
      actions: false,
      style: { minWidth: 400 },
      content: (
        <div className="app-message-list user-selectable">
          <ChatControlsContext value={chatControls}>
            <MessageView message={message} {...(cgid && { cgid })} />
          </ChatControlsContext>
        </div>
      ),
    },
    callback,
  );

export default showMessageInDialog;
