/** All that the chats ask of the server and hear from it, in one place for whoever uses it. */
import { socket } from "@/core/server/app-socket";
import { imServerHandlers } from "./im-server-handlers";

export { fetchHistory, getFetchingTask } from "./chat-messages-history";
export * from "./chat-operations";
export { createChat, fetchChat } from "./chats-server-api";
export * from "./file-messages";
export { onChatActionChanged, onSendChatMessages } from "./im-events";
export * from "./message-builders";
export * from "./send-message";
export * from "./share-messages";

socket.setHandlers(imServerHandlers);
