/** Exports all requests and events of chats. */

import type { Stop } from "@/core/events";
import { createChat, fetchChat } from "@/core/im/chats-server-api";
import { imServerHandlers } from "@/core/im/im-server-handlers";
import { socket } from "@/core/server/app-socket";
import * as chatOperations from "./chat-operations";
import * as fileMessages from "./file-messages";
import * as sending from "./send-message";
import * as sharing from "./share-messages";

export { fetchHistory, getFetchingTask } from "@/core/im/chat-messages-history";
export { createChat, fetchChat } from "@/core/im/chats-server-api";
export * from "./chat-operations";
export { onChatActionChanged, onSendChatMessages } from "./events";
export * from "./file-messages";
export * from "./message-builders";
export * from "./send-message";
export * from "./share-messages";

/** Registers the handlers for messages from the server. */
export const startIMServer = (): Stop => socket.setHandlers(imServerHandlers);

const imServer = {
  ...chatOperations,
  ...fileMessages,
  ...sending,
  ...sharing,
  createChat,
  fetchChat,
  setCommitters: chatOperations.setChatCommitters,
};
export default imServer;
