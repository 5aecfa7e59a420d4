/** Typing notices in one-to-one chats. */

import { asStop, type Stop } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { isOne2OneChatOnline } from "@/core/im/chat-helper";
import { getAllUserConfig, getCurrentUserID, isUserOnline, onSwapUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import type { SocketMessage } from "@/core/server/socket-message";
import { EventChannel } from "@/utils/event-channel";

/** Minimum time between two notices, and display time of a notice, in milliseconds. */
export const msgSendInterval = 3000;

/** Events by the chat's gid. */
export const chatTypingChannel = new EventChannel<[typing: boolean, user: number]>({
  delayTime: 0,
  dynamicParams: false,
});

const lastNotices = new Map<string, number>();
const clearTimers = new Map<string, ReturnType<typeof setTimeout>>();
let isWriting = false;

/** Notifies the other member. Returns undefined if nothing was sent. */
export async function sendChatTyping(
  { gid, theOtherMemberID, isPrivate }: Chat,
  typing: boolean,
): Promise<SocketMessage | undefined> {
  if (!isUserOnline() || isPrivate) return undefined;
  isWriting = true;
  try {
    const requestData = { cgid: gid, users: theOtherMemberID, typing };
    return await socket.send({ method: "chatTyping", requestData });
  } catch {
    // The next key press sends the notice again.
    return undefined;
  } finally {
    isWriting = false;
  }
}

/** Called by the send box of a one-to-one chat whenever its text changes. */
export function updateChatSendboxStatus(chat: Chat, hasContent: boolean): void {
  if (isWriting || !isOne2OneChatOnline(chat) || !getAllUserConfig()?.sendTypingStatus) return;
  const now = Date.now();
  const last = lastNotices.get(chat.gid);
  const isDue = last === undefined ? hasContent : now - last >= msgSendInterval;
  if (!isDue) return;
  lastNotices.set(chat.gid, now);
  void sendChatTyping(chat, true);
}

/** Called when the server reports that the other member is typing or has stopped. */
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

/** A message from the other member ends the notice. Their device may not say that they stopped. */
export function endChatTyping(cgid: string, sender: number): void {
  if (clearTimers.has(cgid) && sender !== getCurrentUserID()) updateChatTyping(cgid, false, sender);
}

/** Another account has other chats. */
export const startChatTyping = (): Stop => asStop(onSwapUser(() => lastNotices.clear()));
