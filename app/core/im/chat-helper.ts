/** Members, names and sorting of chats in lists. */
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUserID } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { isRecord } from "@/utils/is-record";
import { isLocalID } from "@/utils/local-id";
import pinyin from "@/utils/pinyin";
import { type Chat, createOne2OneChatGid } from "./chat";
import type { PlainMessage } from "./chat-message";

export const getOne2OneChatGid = (
  memberID: number,
  otherID: number = getCurrentUserID() ?? 0,
): string => createOne2OneChatGid(memberID, otherID);

const PAIR = /^(\d+)&(\d+)$/;

/**
 * Returns the other member of a one-to-one chat, even if the chat doesn't exist yet. Returns
 * undefined for the user's chat with themselves.
 */
export function getOne2OneMemberID(gid: string): number | undefined {
  const pair = PAIR.exec(gid)?.slice(1).map(Number);
  const me = getCurrentUserID() ?? 0;
  return pair?.includes(me) ? pair.find((id) => id !== me) : undefined;
}

export function getOtherMemberInOne2OneChat(chat: Chat): Member | null {
  const { theOtherMemberID } = chat;
  return theOtherMemberID ? membersStore.getMemberOrTemp(theOtherMemberID) : null;
}

export const isOne2OneChatOnline = (chat: Chat): boolean =>
  getOtherMemberInOne2OneChat(chat)?.isOnline ?? false;

export function getChatMembers(chat: Chat | null | undefined): Member[] {
  if (!chat) return [];
  if (chat.isSystem) {
    console.warn("Avoid getting the list of system session members after 4.0.");
    return membersStore.filter(({ isDeleted }) => !isDeleted);
  }
  return membersStore.listMembers([...chat.members]).filter(({ isDeleted }) => !isDeleted);
}

/** Cached until the name changes. An empty result is computed again. */
export function getChatPinYinName(chat: Chat): string {
  chat.pinyin ||= pinyin(chat.name);
  return chat.pinyin;
}

type ChatComparer = (first: Chat, second: Chat) => number;

/** The name of a rule, a single key, or a comparer. */
export type ChatOrder = string | ChatComparer;

const RULES: Readonly<Record<string, readonly string[]>> = {
  default: [
    ...["deleted", "systemFirst", "star", "notice", "hide", "lastMessageId", "mute", "online"],
    ...["createDate", "name", "id"],
  ],
  onlineFirst: [
    ...["deleted", "star", "notice", "hide", "online", "lastMessageId", "mute", "createDate"],
    ...["name", "id"],
  ],
  recentFirst: [
    ...["deleted", "systemFirst", "star", "draft", "lastMessageId", "notice", "hide", "online"],
    ...["mute", "createDate", "name", "id"],
  ],
};

/**
 * Notifications of extensions have local ids, which are higher than all others. They are sorted
 * after the message that was the newest when they arrived.
 */
const orderOf = ({ id, data }: PlainMessage): number =>
  isLocalID(id) && isRecord(data) ? (Number(data.orderID) || 0) + 0.5 : id;

type SortKey = number | string | boolean;

/** Values by which chats are compared. The greater value comes first. */
const KEYS: Readonly<Record<string, (chat: Chat) => SortKey>> = {
  deleted: ({ isDeleted }) => !isDeleted,
  systemFirst: ({ isSystem }) => isSystem,
  isSystem: ({ isSystem }) => isSystem,
  star: ({ star }) => star,
  notice: ({ hasUnreadMessages }) => hasUnreadMessages,
  hide: ({ hide }) => !hide,
  mute: ({ mute }) => !mute,
  online: isOne2OneChatOnline,
  // Unsent messages have the highest ids, so a chat that only contains unsent messages comes first.
  lastMessageId: ({ lastMessageInfo, localMessagesList }) =>
    lastMessageInfo ? orderOf(lastMessageInfo) : (localMessagesList.at(-1) ?? 0),
  draft: ({ draft, draftTime }) => (draft ? 1 + draftTime : 0),
  createDate: ({ createdDate = 0 }) => createdDate,
  name: ({ name = "" }) => name,
  id: ({ id }) => id,
  namePinyin: getChatPinYinName,
};

const readProperty = (key: string) => (chat: Chat) => {
  const value: unknown = Reflect.get(chat, key);
  return typeof value === "string" || typeof value === "boolean" ? value : Number(value ?? 0);
};

function compareKeys(first: SortKey, second: SortKey, collator: Intl.Collator | false): number {
  if (first === second) return 0;
  if (collator) return collator.compare(String(second), String(first));
  return first > second ? -1 : 1;
}

interface SortedRow {
  readonly chat: Chat;
  /** Computed when needed, because most chats differ in one of the first keys. */
  readonly keys: SortKey[];
}

function createComparison(order: string): (first: SortedRow, second: SortedRow) => number {
  const keys = (Object.hasOwn(RULES, order) && RULES[order]) || [order];
  const criteria = keys.map((key) => ({
    read: (Object.hasOwn(KEYS, key) && KEYS[key]) || readProperty(key),
    collator: key === "name" && new Intl.Collator(lang.name),
  }));
  return (first, second) => {
    let place = 0;
    for (const { read, collator } of criteria) {
      first.keys[place] ??= read(first.chat);
      second.keys[place] ??= read(second.chat);
      const result = compareKeys(first.keys[place] ?? 0, second.keys[place] ?? 0, collator);
      if (result) return result;
      place++;
    }
    return 0;
  };
}

/** Sorts the list in place. */
export function sortChats(chats: Chat[], order: ChatOrder = "default"): Chat[] {
  if (chats.length < 2) return chats;
  if (typeof order === "function") return chats.sort(order);
  const rows = chats.map((chat): SortedRow => ({ chat, keys: [] })).sort(createComparison(order));
  for (const [place, { chat }] of rows.entries()) chats[place] = chat;
  return chats;
}

/**
 * Returns the index at which a chat belongs in a sorted list, using a binary search.
 *
 * @param chatAt returns the chat at an index of the list
 */
export function findPlace(
  chat: Chat,
  count: number,
  chatAt: (index: number) => Chat | undefined,
  order: string,
): number {
  const compare = createComparison(order);
  const row: SortedRow = { chat, keys: [] };
  let [start, end] = [0, count];
  while (start < end) {
    const middle = (start + end) >> 1;
    const other = chatAt(middle);
    if (other && compare({ chat: other, keys: [] }, row) <= 0) start = middle + 1;
    else end = middle;
  }
  return start;
}
