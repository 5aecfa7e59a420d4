/** Each side of a one-to-one chat sees that the other one is writing. */

import { asStop, type Stop } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { isOne2OneChatOnline } from "@/core/im/chat-helper";
import { getAllUserConfig, isUserOnline, onSwapUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import type { SocketMessage } from "@/core/server/socket-message";
import { EventChannel } from "@/utils/event-channel";

/** The least time between two notices, and how long one is shown, in milliseconds. */
export const msgSendInterval = 3000;

/** By the gid of the chat. */
export const chatTypingChannel = new EventChannel<[typing: boolean, user: number]>({
  delayTime: 0,
  dynamicParams: false,
});

const lastNotices = new Map<string, number>();
const clearTimers = new Map<string, ReturnType<typeof setTimeout>>();
let isWriting = false;

/** Tells the other member; nothing is answered when nothing was sent. */
export async function sendChatTyping(
  { gid, theOtherMemberID, isPrivate }: Chat,
  typing: boolean,
): Promise<SocketMessage | undefined> {
  if (!isUserOnline() || isPrivate) return undefined;
  isWriting = true;
  try {
    const requestData = { cgid: gid, users: theOtherMemberID, typing };
    return await socket.send({ method: "chattyping", requestData });
  } catch {
    // The next key press tells it again.
    return undefined;
  } finally {
    isWriting = false;
  }
}

/** The send box of a one-to-one chat reports each change of its text here. */
export function updateChatSendboxStatus(chat: Chat, hasContent: boolean): void {
  if (isWriting || !isOne2OneChatOnline(chat) || !getAllUserConfig()?.sendTypingStatus) return;
  const now = Date.now();
  const last = lastNotices.get(chat.gid);
  const isDue = last === undefined ? hasContent : now - last >= msgSendInterval;
  if (!isDue) return;
  lastNotices.set(chat.gid, now);
  void sendChatTyping(chat, true);
}

/** Takes over what the server tells of the other member. */
export function updateChatTyping(cgid: string, typing: boolean, user: number): void {
  chatTypingChannel.publish(cgid, typing, user);
  clearTimeout(clearTimers.get(cgid));
  clearTimers.delete(cgid);
  if (!typing) return;
  const stop = (): void => {
    clearTimers.delete(cgid);
    chatTypingChannel.publish(cgid, false, user);
  };
  clearTimers.set(cgid, setTimeout(stop, msgSendInterval));
}

/** The next user has other chats. */
export const startChatTyping = (): Stop => asStop(onSwapUser(() => lastNotices.clear()));
