/**
 * Requests of the super administrator about the groups of the whole company. They reject with the
 * reason if the server refuses them or the connection is lost. Nothing is added to the user's own
 * chats.
 */
import type { RawValues } from "@/core/db/entity";
import type { Chat } from "@/core/im/chat";
import { createChat } from "@/core/im/chats-store";
import { membersStore } from "@/core/members/members-store";
import { socket } from "@/core/server/app-socket";
import { failWhenOffline } from "@/core/server/request-failures";
import type { MethodParams, ServerMethod } from "@/core/server/server-methods";
import type { SocketMessage } from "@/core/server/socket-message";
import { CodedError } from "@/utils/coded-error";
import { delay } from "@/utils/delay";
import { isRecord } from "@/utils/is-record";
import { toNumber } from "@/utils/to-number";

export interface ListQuery {
  /** Starts at 1. */
  readonly pageID: number;
  readonly recPerPage: number;
  readonly search: string;
  /** Column and direction, such as "name_asc". */
  readonly sort: string;
}

export interface ListPage<Row> {
  readonly rows: readonly Row[];
  /** Number of rows on all pages. */
  readonly recTotal: number;
}

/** Times are in seconds, 0 if there is none. */
export interface GroupRow {
  readonly key: string;
  readonly id: number;
  readonly gid: string;
  readonly name: string;
  readonly isArchived: boolean;
  readonly public: boolean;
  readonly userCount: number;
  /** Member id of the owner. 0 if there is none. */
  readonly groupOwner: number;
  readonly createdDate: number;
  readonly lastActiveTime: number;
}

/** Times are in seconds, 0 if there is none. */
export interface GroupMemberRow {
  readonly key: number;
  readonly id: number;
  readonly account: string;
  readonly isOwner: boolean;
  readonly isAdmin: boolean;
  readonly join: number;
  readonly lastSeen: number;
  readonly lastPost: number;
}

/** In milliseconds. Names that take longer appear later. */
const LONGEST_WAIT_FOR_NAMES = 300;

const ask = <Method extends ServerMethod>(
  method: Method,
  ...params: MethodParams<Method>
): Promise<SocketMessage> => failWhenOffline(socket.sendAndListen({ method, params }, true));

const readGroup = (values: RawValues): GroupRow => ({
  key: String(values.gid),
  id: toNumber(values.id),
  gid: String(values.gid),
  name: String(values.name ?? ""),
  isArchived: toNumber(values.archiveDate) > 0,
  public: Boolean(values.public),
  userCount: toNumber(values.userCount),
  groupOwner: toNumber(values.groupOwner),
  createdDate: toNumber(values.createdDate),
  lastActiveTime: toNumber(values.lastActiveTime),
});

const readMember = (values: RawValues): GroupMemberRow => ({
  key: toNumber(values.id),
  id: toNumber(values.id),
  account: String(values.account ?? ""),
  isOwner: Boolean(values.isOwner),
  isAdmin: Boolean(values.isAdmin),
  join: toNumber(values.join),
  lastSeen: toNumber(values.lastSeen),
  lastPost: toNumber(values.lastPost),
});

/** Fetches unknown members together with the page, so that their names are shown with the rows. */
async function readPage<Row>(
  { data, pager }: SocketMessage,
  read: (values: RawValues) => Row,
  memberOf: (row: Row) => number,
): Promise<ListPage<Row>> {
  if (!Array.isArray(data)) throw new CodedError("HTTP_DATA_ERROR");
  const rows = data.filter(isRecord).map(read);
  const members = new Set(rows.map(memberOf).filter(Boolean));
  await Promise.race([membersStore.asyncGetMembers([...members]), delay(LONGEST_WAIT_FOR_NAMES)]);
  const recTotal = isRecord(pager) ? toNumber(pager.recTotal) : 0;
  return { rows, recTotal: Math.max(recTotal, rows.length) };
}

export async function fetchGroupsPage(query: ListQuery): Promise<ListPage<GroupRow>> {
  const { pageID, recPerPage, search, sort } = query;
  const reply = await ask("chatSearch", search, { pageID, recPerPage }, sort, false);
  return readPage(reply, readGroup, ({ groupOwner }) => groupOwner);
}

export async function fetchGroupMembersPage(
  gid: string,
  { pageID, recPerPage, search, sort }: ListQuery,
): Promise<ListPage<GroupMemberRow>> {
  const reply = await ask("chatGetMemberDetails", gid, { pageID, recPerPage }, sort, search);
  return readPage(reply, readMember, ({ id }) => id);
}

/** Returns the current record of a group. The user doesn't have to be a member. */
export async function fetchGroup(gid: string): Promise<Chat> {
  const { data } = await ask("chatGetByGid", gid);
  if (!isRecord(data) || data.gid !== gid) throw new CodedError("HTTP_DATA_ERROR");
  return createChat(data);
}

/** Returns the records of all groups that aren't archived, without their members. */
export async function fetchOpenGroups(): Promise<readonly RawValues[]> {
  const { data } = await ask("chatSearch", "", null, "", true);
  if (!Array.isArray(data)) throw new CodedError("HTTP_DATA_ERROR");
  return data.filter(isRecord).filter(({ archiveDate }) => toNumber(archiveDate) === 0);
}
