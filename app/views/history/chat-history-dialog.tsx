import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import type { Chat } from "@/core/im/chat";
import { lang } from "@/core/lang";
import ChatMessageContext from "./chat-message-context";

const ID = "app-chat-history-dialog";

/** Shows a message in a dialog, together with the messages before and after it. */
export const showChatHistoryDialog = (
  chat: Chat | string,
  messageID: number | string,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      id: ID,
      className: `${ID} app-history-dialog dock`,
      title: lang.string("chats.history.title"),
      animation: "enter-from-bottom",
      actions: false,
      content: (
        <ChatMessageContext
          cgid={typeof chat === "string" ? chat : chat.gid}
          messageID={Number(messageID)}
          showScrollButton
        />
      ),
    },
    callback,
  );

export default { show: showChatHistoryDialog };
