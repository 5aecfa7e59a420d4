/** Requests to the chat server about meetings. Callers handle windows and notifications. */
import { socket } from "@/core/server/app-socket";
import { failWhenOffline } from "@/core/server/request-failures";
import type { MethodAnswer, MethodParams, ServerMethod } from "@/core/server/server-methods";
import type { SocketMessage } from "@/core/server/socket-message";
import { type Conference, ConferenceSchema, ConferenceType, readConference } from "./conference";
import { assertConferenceAllowed } from "./conference-helper";
import { activeCloseConference, conferenceStore } from "./conference-store";

export interface ConferenceOptions {
  readonly cgid?: string;
  readonly invitee?: readonly number[];
  readonly type?: ConferenceType;
  readonly subject?: string;
  readonly password?: string;
  /** Format: "YYYY-MM-DD HH:mm:ss". */
  readonly startTime?: string;
  readonly endTime?: string;
  readonly reminderTime?: number;
  readonly note?: string;
  /** Only members of the company can join. */
  readonly isInner?: boolean;
}

export interface NewConferenceOptions extends ConferenceOptions {
  /** Members of the chat who aren't invited aren't notified. */
  readonly isPrivate?: boolean;
}

/** Parameters of a new or changed meeting. */
type Description = [
  cgid: string,
  invitee: readonly number[],
  type: ConferenceType,
  subject: string,
  password: string,
  startTime: string,
  endTime: string,
  reminderTime: number,
  note: string,
];

declare module "@/core/server/server-methods" {
  interface ServerMethods {
    conferenceCreateDetached: (
      ...params: [...Description, isPrivate: boolean, isInner: boolean]
    ) => unknown;
    conferenceEdit: (...params: [number: string, ...Description, isInner: boolean]) => unknown;
    conferenceJoin: (number: string) => unknown;
    conferenceGetByNumber: (number: string) => unknown;
    conferenceGetLastOpenByChat: (cgid: string) => unknown;
    conferenceGetByCondition: (
      list: string,
      options: { isCreateByMe: boolean },
      page: { pageID: number; recPerPage: number },
    ) => unknown;
    conferenceInvite: (number: string, members: readonly number[]) => void;
    conferenceReject: (number: string) => unknown;
    conferenceLeave: (number: string) => unknown;
    conferenceClose: (number: string) => void;
    conferenceHide: (number: string) => unknown;
    conferenceCancelScheduled: (number: string) => unknown;
    conferenceGrantModerator: (number: string, member: number) => void;
    /** Only sent by the server. */
    chatConferenceStatusChange: () => void;
  }
}

const send = <Method extends ServerMethod>(
  method: Method,
  ...params: MethodParams<Method>
): Promise<SocketMessage> => socket.send({ method, params });

const ask = <Method extends ServerMethod>(
  method: Method,
  ...params: MethodParams<Method>
): Promise<MethodAnswer<Method>> => failWhenOffline(socket.sendAndListen({ method, params }));

const describe = (options: ConferenceOptions): Description => [
  options.cgid ?? "",
  options.invitee ?? [],
  options.type ?? ConferenceType.default,
  options.subject ?? "",
  options.password ?? "",
  options.startTime ?? "",
  options.endTime ?? "",
  options.reminderTime ?? 0,
  options.note ?? "",
];

export async function requestNewConference(options: NewConferenceOptions): Promise<Conference> {
  const { isPrivate = false, isInner = true } = options;
  return ConferenceSchema.parse(
    await ask("conferenceCreateDetached", ...describe(options), isPrivate, isInner),
  );
}

export const editConference = (
  options: ConferenceOptions & { readonly number: string },
): Promise<unknown> =>
  ask("conferenceEdit", options.number, ...describe(options), options.isInner ?? true);

/** Adds the user to the participants. */
export const requestJoin = async (number: string): Promise<Conference> =>
  ConferenceSchema.parse(await ask("conferenceJoin", number));

/** Returns null if there is no meeting with this number. */
export async function conferenceGetByNumber(number: string): Promise<Conference | null> {
  const answer = await ask("conferenceGetByNumber", number);
  return answer ? ConferenceSchema.parse(answer) : null;
}

/** Returns null if the chat has no open meeting. */
export async function getLastOpenConferenceByChat(cgid: string): Promise<Conference | null> {
  const answer = await ask("conferenceGetLastOpenByChat", cgid);
  return answer ? (readConference(answer) ?? null) : null;
}

export async function inviteConference(
  number: string,
  memberIds: readonly number[],
): Promise<SocketMessage> {
  assertConferenceAllowed();
  return send("conferenceInvite", number, memberIds);
}

/**
 * Declines a call. Removes it first, so that the ringing stops even if the server doesn't support
 * the request.
 */
export async function ignoreConference(number: string): Promise<SocketMessage> {
  conferenceStore.removeInvitedConference(number);
  assertConferenceAllowed();
  return send("conferenceReject", number);
}

export const leaveConference = (number: string): Promise<SocketMessage> =>
  send("conferenceLeave", number);

/** Ends the meeting for all participants. The user's own window closes by itself. */
export function closeConference(number: string): Promise<SocketMessage> {
  activeCloseConference.number = number;
  return send("conferenceClose", number);
}

/** Removes a finished meeting from the user's list. */
export const hideConference = (number: string): Promise<unknown> => ask("conferenceHide", number);

export const cancelScheduledConference = (number: string): Promise<SocketMessage> =>
  send("conferenceCancelScheduled", number);

export const grantModerator = (number: string, memberId: number): Promise<SocketMessage> =>
  send("conferenceGrantModerator", number, memberId);
