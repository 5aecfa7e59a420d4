/**
 * Passes content from any module to the send box of a chat. The box receives it while it is in the
 * page.
 */
import { executeCommand, isRegisteredCommand } from "@/core/commander";
import { type EventSubscriptionId, events } from "@/core/events";
import { membersStore } from "@/core/members/members-store";
import { getAllUserConfig } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import type { ClipboardImage } from "@/platform/desktop/clipboard";
import { restoreMessageContainAt } from "@/utils/string-helper";
import { getActiveChatGid, type SetActiveChatOptions, setActiveChat } from "./chat-active-state";

export interface SendBoxOptions {
  /**
   * Type of the content: a text, an emoji, names of members separated by commas, or a picture file.
   */
  readonly type?: "text" | "emoji" | "mention" | "image";
  /** Gid of the chat. Default: the active chat. */
  readonly cgid?: string;
  /** Separate the text from the previous word by a space. */
  readonly isApart?: boolean;
  /** Clear the box first. */
  readonly clear?: boolean;
  /** Send the content of the box afterwards. */
  readonly send?: boolean;
  /** The members that a mention refers to. */
  readonly members?: readonly Pick<Member, "id" | "displayName">[];
  /** Replaces the `content` argument. */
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

/** Inserts content into the send box. It is lost if the box isn't in the page. */
export function sendContentToChat(content: unknown, options: SendBoxOptions = {}): void {
  const { type = "text", cgid = getActiveChatGid() } = options;
  if (!cgid) return;
  const shown = type === "text" ? restoreMessageContainAt(content) : content;
  const payload: SendBoxPayload = { content: shown, ...options };
  events.emit(contentEvent(cgid), payload);
}

/** Opens a chat and sets the focus to its send box, even if the chat is already open. */
export function openChatToWrite(gid: string, options?: SetActiveChatOptions, text = ""): void {
  const write = (): void => sendContentToChat(text, { cgid: gid });
  if (!setActiveChat(gid, options)) write();
  // The chat is shown by then.
  else if (text) queueMicrotask(write);
}

export const onSendContentToChat = (
  gid: string,
  listener: (payload: SendBoxPayload) => unknown,
): EventSubscriptionId =>
  events.on(contentEvent(gid), (payload) => listener(payload as SendBoxPayload));

type IDs = number | string | readonly (number | string)[];

/** @param target a gid, or options with a gid. Default: the active chat. */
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

/** @param text content of the send box */
export function emitChatSendboxFocus(gid: string, text: string | null = null): void {
  events.emit(EVENT_FOCUS, gid, text);
  const suggests = !text && getAllUserConfig()?.listenClipboardImage;
  if (suggests && isRegisteredCommand("suggestClipboardImage")) {
    executeCommand("suggestClipboardImage").catch(console.warn);
  }
}

export const onChatSendboxFocus = (
  listener: (gid: string, text: string | null) => unknown,
): EventSubscriptionId => events.on(EVENT_FOCUS, listener);

export const onSuggestSendImage = (
  listener: (image: ClipboardImage) => unknown,
): EventSubscriptionId => events.on(EVENT_SUGGEST_IMAGE, listener);
