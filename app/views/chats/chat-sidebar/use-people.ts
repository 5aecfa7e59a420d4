import { useCallback, useEffect, useMemo, useState } from "react";
import useNotices from "@/components/hooks/use-notices";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { sortMembers } from "@/core/members/member-helper";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUserID, onUserReconnect } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import useReconnect from "@/views/common/use-reconnect";
import useRecordNotices from "@/views/common/use-record-notices";

/**
 * Sorts the user first, then the admins, then all others. Online members come first in each group.
 */
function arrangePeople(
  members: readonly Member[],
  { admins, owner }: Pick<Chat, "admins" | "owner">,
): Member[] {
  const userID = getCurrentUserID();
  const user: Member[] = [];
  const leaders: Member[] = [];
  const others: Member[] = [];
  for (const member of members) {
    const { id } = member;
    if (member.isDeleted) continue;
    if (id === userID) user.push(member);
    else if (admins.has(id) || member.account === owner) leaders.push(member);
    else others.push(member);
  }
  return [user, leaders, others].flatMap((group) => sortMembers(group, "status"));
}

export interface People {
  readonly total: number;
  /** Returns the first members in display order. */
  readonly list: (count: number) => readonly Member[];
  /** Requesting the members from the server has failed. */
  readonly isFailed: boolean;
  readonly retry: () => void;
}

/**
 * Requests missing members, because the server's chat list doesn't contain those of large groups.
 */
function useMissingMembers({ gid, members }: Chat): Pick<People, "isFailed" | "retry"> {
  const isMissing = members.size === 0;
  const [isFailed, setFailed] = useState(false);
  const retry = (): void => setFailed(false);
  useEffect(() => {
    if (!isMissing || isFailed) return undefined;
    let isWanted = true;
    const finish = (fetched?: ReadonlySet<number> | null): void => {
      if (isWanted) setFailed(!fetched?.size);
    };
    chatsStore.tryFetchChatMembers(gid).then(finish, () => finish());
    return () => {
      isWanted = false;
    };
  }, [gid, isMissing, isFailed]);
  useReconnect(isFailed, retry);
  return { isFailed: isMissing && isFailed, retry };
}

/** Returns the sorted members of a group. Updated when a member changes. */
export default function usePeople(chat: Chat): People {
  const { gid, members: ids, owner } = chat;
  const admins = [...chat.admins].join();
  const subscribeMembers = useCallback(
    (notify: () => void) => {
      const id = membersStore.subscribeAny((changed) => {
        if (changed.some((member) => chat.members.has(member.id))) notify();
      });
      return () => {
        membersStore.unsubscribe(id);
      };
    },
    [chat],
  );
  useRecordNotices(chatsStore, gid);
  const notice = useNotices(membersStore, subscribeMembers);
  const sortedIDs = useMemo(() => [...ids].sort((a, b) => a - b), [ids]);
  useEffect(() => {
    // Requests members that are missing or outdated.
    const load = () => membersStore.lookUpMembers(sortedIDs);
    load();
    const id = onUserReconnect(load);
    return () => {
      events.off(id);
    };
  }, [sortedIDs]);
  const { known, unknown } = useMemo(() => {
    const found: Member[] = [];
    const missing: number[] = [];
    for (const id of sortedIDs) {
      const member = membersStore.peekCacheItem(id);
      if (member) found.push(member);
      else missing.push(id);
    }
    return { known: arrangePeople(found, chat), unknown: missing };
  }, [sortedIDs, chat, admins, owner, notice]);
  return {
    total: known.length + unknown.length,
    list: (count) => [
      ...known.slice(0, count),
      ...membersStore.listMembers(unknown.slice(0, Math.max(0, count - known.length))),
    ],
    ...useMissingMembers(chat),
  };
}
