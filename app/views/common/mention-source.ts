/** Provides the suggestions for mentions in the editor. Loaded with the chats. */
import { registerMentionSource } from "@/components/rich-text-editor/mention-source";
import { toSearchWords } from "@/core/im/chats-store/search";
import { getRecentMembersOfGroupChat } from "@/core/im/im-ui/mention-candidates";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";
import MemberAvatar from "./member-avatar";

registerMentionSource({
  getRecent({ gid }, limit) {
    const ids = getRecentMembersOfGroupChat(gid, limit ? { limit } : {});
    return membersStore.getMembers(ids).filter((member): member is Member => Boolean(member));
  },
  search: (query, options) => membersStore.searchFromRemote(query, options),
  matches({ id }, query) {
    const words = toSearchWords(query);
    return (membersStore.peekCacheItem(id)?.getMatchScore(words) ?? 0) > 0;
  },
  Avatar: MemberAvatar,
});
