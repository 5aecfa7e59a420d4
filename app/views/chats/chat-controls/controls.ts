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
import { REGEXP_MENTION_LINK } from "@/utils/string-helper";
import { hasSendBox } from "@/views/chats/chat-sendbox/has-send-box";
import type { ChatControls } from ".";

/** A space follows each inserted mention. */
const MENTION = new RegExp(`${REGEXP_MENTION_LINK} ?`);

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

/** Inserts the text as it was written: with emoji, and mentions that refer to the same people. */
function reeditText(message: ChatMessage): void {
  const { cgid } = message;
  const pieces = emojiToolkit.shortnameToUnicode(message.doReedit()).split(MENTION);
  while (pieces.length > 0) {
    const [text, displayName = "", id] = pieces.splice(0, 3);
    sendContentToChat(text, { cgid });
    const members = [{ id: Number(id), displayName }];
    if (id) sendContentToChat(displayName, { type: "mention", cgid, members });
  }
}

export const chatControls: ChatControls = {
  resend: (message) => void resend(message),
  deleteUnsent: ({ id }) => void chatMessagesStore.deleteLocalMessage(id),
  canReedit: (message) => message.canReedit(getCurrentUserID() ?? 0) && hasSendBox(message.cgid),
  reedit(message) {
    if (message.isCodeContent) void perform(() => reeditCode(message));
    else reeditText(message);
  },
  canMention: (cgid) => isActiveChat(cgid) && hasSendBox(cgid),
  mention(memberID, cgid) {
    const canWrite = hasSendBox(cgid);
    if (canWrite) mentionMemberInSendbox(memberID, { cgid });
    return canWrite;
  },
};
