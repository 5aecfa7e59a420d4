import emojiToolkit from "@/components/emoji";
import { showToast } from "@/components/messager";
import { isActiveChat } from "@/core/im/chat-active-state";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { sendChatMessage } from "@/core/im/im-server";
import { mentionMemberInSendbox, sendContentToChat } from "@/core/im/im-ui";
import { lang } from "@/core/lang";
import { getCurrentUserID, isUserOnline } from "@/core/profile";
import { perform } from "@/core/server/perform";
import { changeEmojiNames } from "@/utils/message-markdown";
import { hasSendBox } from "@/views/chats/chat-sendbox/has-send-box";
import type { ChatControls } from ".";

const complain = (text: string): void => {
  showToast(text, { type: "danger", icon: "alert" });
};

async function resend(message: ChatMessage): Promise<void> {
  if (!isUserOnline()) {
    complain(lang.string("chat.message.cannotSendOnOffline"));
    return;
  }
  try {
    await sendChatMessage(message);
  } catch (error) {
    complain(lang.error(error));
  }
}

async function reeditCode(message: ChatMessage): Promise<void> {
  const { showChatCodeDialog } = await import("@/views/chats/chat-send-code-dialog");
  const chat = chatsStore.peekCacheItem(message.cgid);
  if (chat) void showChatCodeDialog(chat, { defaultValue: message.doReedit() });
}

export const chatControls: ChatControls = {
  resend: (message) => void resend(message),
  deleteUnsent: ({ id }) => void chatMessagesStore.deleteLocalMessage(id),
  canReedit: (message) => message.canReedit(getCurrentUserID() ?? 0) && hasSendBox(message.cgid),
  reedit(message) {
    if (message.isCodeContent) {
      void perform(() => reeditCode(message));
      return;
    }
    const content = changeEmojiNames(message.doReedit(), emojiToolkit.shortnameToUnicode);
    // As an option, the text keeps the links of its mentions.
    sendContentToChat("", { cgid: message.cgid, isApart: true, content });
  },
  canMention: (cgid) => isActiveChat(cgid) && hasSendBox(cgid),
  mention(memberID, cgid) {
    const canWrite = hasSendBox(cgid);
    if (canWrite) mentionMemberInSendbox(memberID, { cgid });
    return canWrite;
  },
};
