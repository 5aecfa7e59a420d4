/** Provides the suggestions for mentions in the editor. Loaded with the chats. */
import { registerMentionSource } from "@/components/rich-text-editor/mention-source";
import { getRecentMembersOfGroupChat } from "@/core/im/im-ui/mention-candidates";
import { membersStore } from "@/core/members/members-store";
import type { Member } from "@/core/profile/member";
import { toSearchWords } from "@/utils/search-text";
import MemberAvatar from "./member-avatar";

const findRecent = (gid: string, limit: number | undefined): number[] =>
  getRecentMembersOfGroupChat(gid, limit ? { limit } : {});

registerMentionSource({
  getRecent({ gid }, limit) {
    const members = membersStore.getMembers(findRecent(gid, limit));
    return members.filter((member): member is Member => Boolean(member));
  },
  loadRecent: ({ gid }, limit) => membersStore.asyncGetMembers(findRecent(gid, limit)),
  search: (query, options) => membersStore.searchFromRemote(query, options),
  matches({ id }, query) {
    const words = toSearchWords(query);
    return (membersStore.peekCacheItem(id)?.getMatchScore(words) ?? 0) > 0;
  },
  Avatar: MemberAvatar,
});
