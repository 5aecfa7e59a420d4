/** Handlers for messages about the session, the user and the status of other members. */
import { events } from "@/core/events";
import { lang } from "@/core/lang";
import { emitUserLoginOnOtherDeviceEvent } from "@/core/profile";
import { getExtensionRuntime } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import type { SocketHandlers } from "./app-socket";
import { getMembersStore } from "./members-link";

declare module "@/core/events" {
  interface EventMap {
    "ui.showMessage": [text: string];
  }
}

type Data = Readonly<Record<string, unknown>>;

const isRecordList = (value: unknown): value is Data[] =>
  Array.isArray(value) && value.every(isRecord);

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
    const members = getMembersStore();
    if (news.id && !members.updateKnown(news)) members.store(news);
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
    getMembersStore().noteLogout(Number(data.id));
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
    return data.id ? getMembersStore().updateKnown(data) : undefined;
  },

  userKickoff({ reason }, socket) {
    socket.close(undefined, reason ? `USER_KICKOFF_${reason}` : "USER_KICKOFF");
  },

  userGetList: ({ data, isSuccess }) =>
    isSuccess && isRecordList(data) ? getMembersStore().store(data) : undefined,

  userGetDeleted({ data, isSuccess }) {
    if (isSuccess && isRecordList(data)) getMembersStore().store(data);
  },

  userSearch: ({ data, pager, isSuccess }) => (isSuccess ? { data, pager } : undefined),

  sysSessionID({ data, sessionID, isSuccess }, { user }) {
    if (user && (isSuccess || sessionID)) user.sessionID = String(data || sessionID || "");
  },

  /** Receiving any message already resets the silence timer. */
  ping() {},
};
