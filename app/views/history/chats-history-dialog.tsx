/*
 * Opens the chat history in a modal dialog and hands it the gid of a chat, which may be given as a
 * gid or as a chat object; without a chat, the gid is an empty text.
 */
import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import type { Chat } from "@/core/im/chat";
import { lang } from "@/core/lang";
import ChatsHistory from "./chats-history";

/**
 * Used both as the id of the dialog and as one of its class names.
 */
const ID = "app-chats-history-dialog";

/** Shows the history in a dialog, for platforms without child windows. */
export const showChatsHistoryDialog = (
  chat?: Chat | string | null,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      id: ID,
      className: `${ID} app-history-dialog dock primary-pale`,
      title: lang.string("chats.history.title"),
      animation: "enter-from-bottom",
      actions: false,
      content: <ChatsHistory cgid={typeof chat === "string" ? chat : (chat?.gid ?? "")} />,
    },
    callback,
  );

export default { show: showChatsHistoryDialog };
