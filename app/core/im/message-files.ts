/** Updates files when their messages change. */
import { asStop, type Stop } from "@/core/events";
import { linkChats } from "@/core/files/chats-link";
import type { FileData } from "@/core/files/file-data";
import { filesStore } from "@/core/files/files-store";
import { chatMessagesStore, readRows } from "@/core/im/chat-messages-store";
import { readRowsOfContentTypes } from "@/core/im/chat-messages-store/rows";
import { chatsStore } from "@/core/im/chats-store";
import { sendFileMessage, sendImageMessage } from "@/core/im/im-server/file-messages";

async function sendAgain(file: FileData): Promise<void> {
  // Deleting comes last because it changes the store: a file whose chat is unknown or whose upload
  // hasn't failed stays there.
  const chat = chatsStore.getChat(file.cgid);
  // Repeated clicks must not send the file twice.
  if (!chat || !file.networking.isUploadFail || !filesStore.deleteCacheItem(file.gid)) return;
  // Any method other than "sendImageMessage" is sent as an ordinary file.
  if (file.sendMethod === "sendImageMessage") await sendImageMessage(file, chat);
  else await sendFileMessage(file, chat);
}

/**
 * The returned function ends both the subscription and the link to the chats.
 */
export function startMessageFiles(): Stop {
  const messages = chatMessagesStore.subscribeAny((changed) => filesStore.followMessages(changed));
  return asStop(
    () => chatMessagesStore.unsubscribe(messages),
    linkChats({
      messages: chatMessagesStore,
      // The rows arrive without recalled messages, and offset and limit are already applied, so
      // `readRows` gets just the requested section.
      readMessages: async (...query) => readRows(await readRowsOfContentTypes(...query)),
      sendAgain,
    }),
  );
}
