/** Requests about chats that are sent by the stores. */
import { events } from "@/core/events";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import type { MethodAnswer, MethodParams, ServerMethod } from "@/core/server/server-methods";
import type { SocketMessage } from "@/core/server/socket-message";
import { isRecord } from "@/utils/is-record";
import { Chat } from "./chat";
import { EVENT_CHAT_ACTION } from "./im-server/events";

export { EVENT_CHAT_ACTION, EVENT_RECEIVE_MESSAGE, EVENT_SEND_MESSAGE } from "./im-server/events";

/**
 * Sends a request about the chat in its parameters. Some replies don't contain the request id. They
 * are recognised by the chat's gid, because other members may change other chats at the same time.
 */
export function askAboutChat<Method extends ServerMethod>(
  method: Method,
  ...params: MethodParams<Method>
): Promise<MethodAnswer<Method>> {
  const named = params.filter((value) => typeof value === "string");
  const isAnswer = ({ data }: SocketMessage): boolean => {
    const gid = isRecord(data) ? (data.cgid ?? data.gid) : undefined;
    return typeof gid !== "string" || named.length === 0 || named.includes(gid);
  };
  return socket.sendAndListen({ method, params }, false, isAnswer);
}

/** The handler of the reply stores the chat and returns it. */
async function askForChat(...params: MethodParams<"chatCreate">): Promise<Chat> {
  const chat = await askAboutChat("chatCreate", ...params);
  if (chat instanceof Chat) return chat;
  throw new Error("The server has not returned a chat.");
}

/** Creates a chat on the server that has only existed locally. */
export const createChat = ({ gid, name, type, members, public: isPublic }: Chat): Promise<Chat> =>
  askForChat(gid, name ?? "", type, [...members], 0, isPublic);

/** Fetches the server's record of an existing chat. */
export const fetchChat = (gid: string): Promise<Chat> => askForChat(gid, "", "", "", 0, false);

export async function toggleFreezeChat(chat: Chat, freeze?: boolean): Promise<boolean> {
  if (chat.isLocal) await createChat(chat);
  const result = await askAboutChat("chatFreeze", freeze ?? !chat.frozen, chat.gid);
  if (!(result instanceof Chat)) return Boolean(result);
  events.emit(EVENT_CHAT_ACTION, result, "freeze", result.frozen);
  return true;
}

/**
 * Sends the read position to the user's other clients. Returns false if the server doesn't support
 * it or doesn't have the chat.
 */
export async function syncLastReadMessageForChat(
  chat: Chat,
  index: number = chat.lastReadMessageIndex,
): Promise<boolean> {
  const isKnown = getCurrentUser()?.isVersionSupport(VersionSupport.chatSetLastReadMessage);
  if (!isKnown || chat.isLocal) return false;
  // Notifications in the bot chat have fractional indexes.
  await socket.sendAndListen({
    method: "chatSetLastReadMessageByIndex",
    params: [chat.gid, Math.floor(index)],
  });
  return true;
}

/** Sends the read position. If this fails, it is repeated after the next chat list. */
export function reportRead(chat: Chat): void {
  syncLastReadMessageForChat(chat).catch((error: unknown) => {
    console.warn("The read position of a chat could not be sent to the server.", error);
  });
}

export async function getNotification(): Promise<void> {
  await socket.send({ method: "getNotification", params: [] });
}
