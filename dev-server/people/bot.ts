import { randomUUID } from "node:crypto";
import type { Chat, Message } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";

const COMMANDS: Readonly<Record<string, (context: Context, owner: string) => string>> = {
  help: () => `I know these commands: **${Object.keys(COMMANDS).join("**, **")}**.`,
  time: ({ clock }) => `By the server's clock it is ${new Date(clock.now()).toISOString()}.`,
  whoami: (_, owner) => `You are logged in as **${owner}**.`,
};

/** The bot has no account. Its messages have the sender 0. */
export function answerAsBot(context: Context, chat: Chat, message: Message): void {
  const { clock, connections, store } = context;
  const command = message.content.trim().toLowerCase().replace(/^\//, "");
  const known = Object.hasOwn(COMMANDS, command) ? COMMANDS[command] : undefined;
  const content = known?.(context, chat.createdBy) ?? "I don't know this command. Try **help**.";
  const reply: Message = {
    id: store.newMessageId(),
    index: store.messageCount(chat.gid) + 1,
    gid: randomUUID(),
    cgid: chat.gid,
    user: 0,
    date: clock.seconds(),
    type: "normal",
    contentType: "text",
    content,
    data: "",
    deleted: false,
  };
  store.change({ kind: "message", message: reply });
  connections.pushToChat(chat, { method: "messagesend", data: [reply] });
}
