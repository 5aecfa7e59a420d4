/** All that the chats ask of the server and hear from it, in one place for whoever uses it. */
import { socket } from "@/core/server/app-socket";
import * as chatOperations from "./chat-operations";
import { createChat, fetchChat } from "./chats-server-api";
import * as fileMessages from "./file-messages";
import { imServerHandlers } from "./im-server-handlers";
import * as sending from "./send-message";
import * as sharing from "./share-messages";

export { fetchHistory, getFetchingTask } from "./chat-messages-history";
export * from "./chat-operations";
export { createChat, fetchChat } from "./chats-server-api";
export * from "./file-messages";
export { onChatActionChanged, onSendChatMessages } from "./im-events";
export * from "./message-builders";
export * from "./send-message";
export * from "./share-messages";

// Registering is a side effect of the first import of this module, so it happens once however many
// modules import it.
socket.setHandlers(imServerHandlers);

/**
 * Holds functions that are also exported by name, for callers that want one object. Where two
 * spread modules share a name, the later one wins. `setCommitters` is a second name for
 * setChatCommitters.
 */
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
