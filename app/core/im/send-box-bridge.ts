/** Any module hands content to the send box of a chat; the box listens while it is in the page. */
import { executeCommand, isRegisteredCommand } from "@/core/commander";
import { type EventSubscriptionId, events } from "@/core/events";
import { membersStore } from "@/core/members/members-store";
import { getAllUserConfig } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import type { ClipboardImage } from "@/platform/desktop/clipboard";
import { restoreMessageContainAt } from "@/utils/string-helper";
import { getActiveChatGid, type SetActiveChatOptions, setActiveChat } from "./chat-active-state";

export interface SendBoxOptions {
  /** A text, an emoji, member names with commas between them, or picture files. */
  readonly type?: "text" | "emoji" | "mention" | "image";
  /** The chat; the active one unless set. */
  readonly cgid?: string;
  /** A blank keeps the text from the word before it. */
  readonly isApart?: boolean;
  /** Empty the box first. */
  readonly clear?: boolean;
  /** Send what the box holds then. */
  readonly send?: boolean;
  /** Who is meant by the names of a mention. */
  readonly members?: readonly Pick<Member, "id" | "displayName">[];
  /** In place of the content argument. */
  readonly content?: unknown;
  readonly [option: string]: unknown;
}

export type SendBoxPayload = SendBoxOptions & { readonly content: unknown };

declare module "@/core/events" {
  interface EventMap {
    "im.chat.sendbox.focus": [gid: string, text: string | null];
    "im.chats.suggestSendImage": [image: ClipboardImage];
  }
}

export const EVENT_SUGGEST_IMAGE = "im.chats.suggestSendImage";
const EVENT_FOCUS = "im.chat.sendbox.focus";
const contentEvent = (gid: string): string => `im.chats.sendContentToChat.${gid}`;

/** The box takes it at once; without a box in the page it is lost. */
export function sendContentToChat(content: unknown, options: SendBoxOptions = {}): void {
  const { type = "text", cgid = getActiveChatGid() } = options;
  if (!cgid) return;
  const shown = type === "text" ? restoreMessageContainAt(content) : content;
  const payload: SendBoxPayload = { content: shown, ...options };
  events.emit(contentEvent(cgid), payload);
}

/** Opens a chat for writing. One that is open all the time doesn't notice, and is given the keyboard. */
export function openChatToWrite(gid: string, options?: SetActiveChatOptions): void {
  if (!setActiveChat(gid, options)) sendContentToChat("", { cgid: gid });
}

export const onSendContentToChat = (
  gid: string,
  listener: (payload: SendBoxPayload) => unknown,
): EventSubscriptionId =>
  events.on(contentEvent(gid), (payload) => listener(payload as SendBoxPayload));

type IDs = number | string | readonly (number | string)[];

/** @param target the chat, or options that name it; the active chat unless set */
export function mentionMemberInSendbox(
  ids: IDs | null | undefined,
  target?: string | SendBoxOptions | null,
): void {
  const list = ([ids ?? []].flat() as (number | string)[]).map(Number);
  if (list.length === 0) return;
  const members = membersStore.getMembers(list).filter((member) => member?.displayName) as Member[];
  const names = members.map(({ displayName }) => displayName).join(",");
  const options = typeof target === "string" ? { cgid: target } : target;
  if (names) sendContentToChat(names, { type: "mention", members, ...options });
}

/** @param text what the box holds */
export function emitChatSendboxFocus(gid: string, text: string | null = null): void {
  events.emit(EVENT_FOCUS, gid, text);
  const suggests = !text && getAllUserConfig()?.listenClipboardImage;
  if (suggests && isRegisteredCommand("suggestClipboardImage")) {
    void executeCommand("suggestClipboardImage");
  }
}

export const onChatSendboxFocus = (
  listener: (gid: string, text: string | null) => unknown,
): EventSubscriptionId => events.on(EVENT_FOCUS, listener);

export const onSuggestSendImage = (
  listener: (image: ClipboardImage) => unknown,
): EventSubscriptionId => events.on(EVENT_SUGGEST_IMAGE, listener);
