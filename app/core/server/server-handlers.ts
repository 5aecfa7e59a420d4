/** What the server tells about the session, the user and the presence of others. */
import { events } from "@/core/events";
import { lang } from "@/core/lang";
import { emitMemberLogout } from "@/core/members";
import { membersStore } from "@/core/members/members-store";
import { emitUserLoginOnOtherDeviceEvent } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { getExtensionRuntime } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import type { SocketHandlers } from "./app-socket";

declare module "@/core/events" {
  interface EventMap {
    "ui.showMessage": [text: string];
  }
}

type Data = Readonly<Record<string, unknown>>;

const isRecordList = (value: unknown): value is Data[] =>
  Array.isArray(value) && value.every(isRecord);

/** Changes somebody who is known already. */
function updateKnownMember({ status, ...fields }: Data): Member | undefined {
  const member = membersStore.peekCacheItem(Number(fields.id));
  if (!member) return undefined;
  member.$set(fields);
  if (typeof status === "number" || (typeof status === "string" && status)) member.status = status;
  // The table doesn't hold the status, which changes all day.
  membersStore.store(member, { putToDatabase: Object.keys(fields).length > 1 });
  return member;
}

export const serverHandlers: SocketHandlers = {
  userLogin({ rid, data, message, device, isSuccess }, { loginRid, user }) {
    const news = isRecord(data) ? data : {};
    const isAboutMe = Boolean(news.id) && news.id === user?.id;
    if (!isSuccess) {
      if (user && message && (user.isLogging || isAboutMe)) user.loginError = new Error(message);
      return false;
    }
    if (rid && rid === loginRid) {
      user?.updateFromServer(news);
      return true;
    }
    if (isAboutMe) {
      emitUserLoginOnOtherDeviceEvent(device);
      return true;
    }
    if (news.id && !updateKnownMember(news)) membersStore.store(news);
    return false;
  },

  userLogout({ data, isSuccess }, socket) {
    if (!isSuccess || !isRecord(data)) return;
    const { user } = socket;
    if (user && data.id === user.id && socket.isConnected) {
      user.markUnverified();
      socket.close();
      return;
    }
    const member = updateKnownMember({ id: data.id, status: "unverified" });
    if (member) emitMemberLogout(member);
  },

  sysError(message) {
    const text = message.code || message.message ? lang.error(message) : "";
    if (text) events.emit("ui.showMessage", text);
  },

  userSyncSettings({ data, isSuccess }, { user }) {
    if (!isSuccess || !user || !isRecord(data)) return;
    user.config.applyServerCopy(data);
    getExtensionRuntime()?.applyExtensionStates?.(user.config.extsState);
  },

  userUpdate({ data, isSuccess }, { user }) {
    if (!isSuccess || !isRecord(data)) return undefined;
    if (!data.id || data.id === user?.id) user?.updateFromServer(data);
    return data.id ? updateKnownMember(data) : undefined;
  },

  userKickoff({ reason }, socket) {
    socket.close(undefined, reason ? `USER_KICKOFF_${reason}` : "USER_KICKOFF");
  },

  userGetList: ({ data, isSuccess }) =>
    isSuccess && isRecordList(data) ? membersStore.store(data) : undefined,

  userGetDeleted({ data, isSuccess }) {
    if (isSuccess && isRecordList(data)) membersStore.store(data);
  },

  userSearch: ({ data, pager, isSuccess }) => (isSuccess ? { data, pager } : undefined),

  sysSessionID({ data, sessionID, isSuccess }, { user }) {
    if (user && (isSuccess || sessionID)) user.sessionID = String(data || sessionID || "");
  },

  /** That something came is all there is to know. */
  ping() {},
};
