/** Determines the sender of a message: a colleague, an application or the server. */
import { chathistoryAPI } from "@/core/chathistory-api";
import type { ChatMessage } from "@/core/im/chat-message";
import { isNotificationMessage } from "@/core/im/chat-message/kinds";
import { isRecord } from "@/utils/is-record";

/** Sender without a member record. All data comes from the message. */
export interface ForeignSender {
  readonly id: string;
  readonly name: string;
  readonly avatar?: string | undefined;
  readonly url?: string | undefined;
}

const textOf = (value: unknown): string | undefined =>
  typeof value === "string" || typeof value === "number" ? String(value) : undefined;

function describeBot(given: unknown): ForeignSender {
  const sender = isRecord(given) ? given : {};
  const name = textOf(sender.displayName ?? sender.realname ?? sender.name);
  if (name) {
    const { id = "", avatar, url } = sender;
    return { id: textOf(id) ?? "", name, avatar: textOf(avatar), url: textOf(url) };
  }
  const backendURL = chathistoryAPI.getCurrentUser()?.backendURL;
  return {
    id: "0",
    name: chathistoryAPI.Lang.string("common.tavobot"),
    ...(backendURL && { avatar: `${backendURL}data/image/tavobot.png` }),
  };
}

/** Returns null for messages of colleagues. */
export function findForeignSender(message: ChatMessage): ForeignSender | null {
  if (isNotificationMessage(message)) {
    const { id, displayName, avatar, url } = message.getSender();
    return { id, name: displayName, avatar, url };
  }
  return message.senderId === 0 ? describeBot(message.getDataValue("sender")) : null;
}
