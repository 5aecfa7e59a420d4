import type { Chat } from "@/core/im/chat";
import { getChatPinYinName } from "@/core/im/chat-helper";
import { chatsStore } from "@/core/im/chats-store";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { toSearchText, toSearchWords } from "@/utils/search-text";
import type { SelectGroup } from "@/views/common/select-dialog";

const isNamed = (chat: Chat, words: readonly string[]): boolean => {
  const names = `${toSearchText(chat.name)}\n${getChatPinYinName(chat)}`;
  return words.every((word) => names.includes(word));
};

function listColleagues(): readonly Chat[] {
  const user = getCurrentUser();
  const isOpen = (chat: Chat): boolean =>
    Boolean(chat.lastMessageInfo && user && !chat.isReadonly(user));
  return chatsStore.getPrivateChats({ excludeLocal: true }).filter(isOpen);
}

/**
 * Returns a function that searches the chats to which a message can be sent. The list of chats is
 * read once, because the function is called at each render.
 */
export function listSendTargets(): (search: string) => SelectGroup {
  const open = { includeReadonly: false, excludeBotChats: true, maxRecentTime: 0 } as const;
  const groups = [
    { title: lang.string("chat.menu.recents"), list: chatsStore.getRecentChats(open) },
    {
      title: lang.string("chat.menu.groups"),
      list: chatsStore.getGroupsChats("recentFirst", false, false),
    },
    { title: lang.string("chat.menu.contacts"), list: listColleagues() },
  ];
  let last = { search: "", found: { root: true, list: groups } };
  return (search) => {
    if (search === last.search) return last.found;
    const words = toSearchWords(search);
    const list = groups
      .map(({ title, list: chats }) => ({
        title,
        list: chats.filter((chat) => isNamed(chat, words)),
      }))
      .filter(({ list: chats }) => chats.length > 0);
    last = { search, found: { root: true, list } };
    return last.found;
  };
}
