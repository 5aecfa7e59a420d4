/*
 * Answers two requests of the super administrator: a search through all groups and a table of the
 * members of one chat. Both filter by a text regardless of case, build flat rows from the store,
 * and sort them by a column that the client names. Sorting reads the finished rows, so a column
 * can be used once the row contains it.
 */
import type { Chat, Person } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";
import { z } from "zod";
import {
  chatMethod,
  gid,
  gidFirst,
  type Method,
  method,
  owner,
  Refusal,
  superAdmin,
} from "./method";
import { onePage, page } from "./pages";

/** A column and a direction, such as "name_desc". Empty: by creation. */
const sort = z.string().regex(/^(\w+_(asc|desc))?$/);

/** Methods for the super administrator. */
export const administrationMethods: Record<string, Method> = {
  chatsearch: method({
    params: z.tuple([z.string(), page.nullable(), sort, z.boolean()]),
    run({ context, person }, [text, pager, order]) {
      if (person.admin !== "super") throw new Refusal("Only the super administrator may do this.");
      const word = text.trim().toLowerCase();
      // An empty word is part of each name, so it finds all groups that are neither dismissed nor
      // merged.
      const found = [...context.store.allChats()].filter(
        (chat) =>
          chat.type === "group" &&
          chat.dismissDate === 0 &&
          chat.mergedDate === 0 &&
          chat.name.toLowerCase().includes(word),
      );
      const rows = found.map((chat) => groupRow(context, chat));
      sortRows(rows, order);
      // Pages are cut after sorting, or the order would hold only within a page. Null asks for all
      // rows.
      return pager ? onePage(rows, pager) : { data: rows };
    },
  }),

  chatgetmemberdetails: chatMethod({
    params: z.tuple([gid, page, sort, z.string()]),
    chat: gidFirst,
    may: [superAdmin],
    run({ context }, chat, [, pager, order, text]) {
      const { clock, connections, store } = context;
      const lastPosts = store.lastPosts(chat.gid, chat.members);
      // The stored time is written when the last connection closes, so for people who are online
      // the present time is used.
      const lastSeen = ({ id, lastSeen: last }: Person) =>
        connections.isOnline(id) ? clock.seconds() : last;
      const word = text.trim().toLowerCase();
      // Members whom the store doesn't know add an empty list, and so disappear.
      const people = chat.members
        .flatMap((one) => store.person(one) ?? [])
        .filter(({ account, realname }) => `${account} ${realname}`.toLowerCase().includes(word));
      const rows = people.map((person) => ({
        id: person.id,
        account: person.account,
        isOwner: owner(chat, person),
        isAdmin: chat.admins.includes(person.id),
        join: chat.createdDate,
        lastSeen: lastSeen(person),
        lastPost: lastPosts.get(person.id) ?? 0,
      }));
      // Rows have no column `member`, so "member_desc" sorts by `account` instead.
      sortRows(rows, order.replace("member_", "account_"));
      return onePage(rows, pager);
    },
  }),
};

function groupRow({ store }: Context, chat: Chat) {
  // Indexes begin at 1, so the count is also the index of the newest message.
  const last = store.message(chat.gid, store.messageCount(chat.gid));
  return {
    id: chat.id,
    gid: chat.gid,
    type: chat.type,
    name: chat.name,
    archiveDate: chat.archiveDate,
    public: chat.public,
    userCount: chat.members.length,
    groupOwner: store.personByLogin(chat.ownedBy || chat.createdBy)?.id ?? 0,
    createdDate: chat.createdDate,
    lastActiveTime: last?.date ?? 0,
  };
}

function sortRows<T extends object>(rows: T[], order: string): void {
  if (order === "") return;
  const [column = "", direction] = order.split("_");
  // For "userCount_desc" the sign is -1. Counts of 5 and 8 then give -1 * (5 - 8) = 3, which puts
  // the 8 first.
  const sign = direction === "desc" ? -1 : 1;
  const cell = (row: T) => (row as Record<string, unknown>)[column];
  rows.sort((a, b) => {
    const [left, right] = [cell(a), cell(b)];
    if (typeof left === "string") return sign * left.localeCompare(String(right));
    // Flags such as `isOwner` count as 0 and 1 here.
    return sign * (Number(left) - Number(right));
  });
}
