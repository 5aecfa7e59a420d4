/**
 * Dialogs and services of modules that load after the chats. They register here; until one does,
 * whatever would open it is absent.
 */
import type { ReactNode } from "react";
import type { Conference } from "@/core/conference/conference";
import type { FileData } from "@/core/files/file-data";
import type { Chat } from "./chat";

export interface MemberSelectOptions {
  readonly chatGid?: string;
  /** Who is chosen at first. */
  readonly selection?: number | null;
  readonly excludes?: readonly number[];
  readonly selectTip?: string;
}

export interface SendModeOptions {
  /** The user sends to themselves. */
  readonly isMe: boolean;
  /** Offer to send from client to client. */
  readonly useP2p: boolean;
}

/** How far content has been sent to several chats. */
export interface ShareProgress {
  readonly view: ReactNode;
  setCurrent(count: number): void;
}

export interface Openers {
  showAddCategoryDialog(): unknown;
  showChatArchiveDialog(chat: Chat): unknown;
  showChatMergeDialog(gid: string, name: string | undefined): unknown;
  /** Answers the id of the chosen member. */
  showMemberSelectDialog(options: MemberSelectOptions): Promise<number | null | undefined>;
  showConfirmSendModeDialog(files: readonly FileData[], options: SendModeOptions): Promise<boolean>;
  createShareProgress(langKey: string, total: number): ShareProgress;
  /** Offers files to the other member of a one-to-one chat, from client to client. */
  sendFilesByRTC(files: readonly File[], chat: Chat): unknown;
  createConferenceProcedures(): unknown;
  showDetachedConferenceJoinDialog(): unknown;
  showConferenceAppointmentDialog(): unknown;
  showConferenceAppointmentEditDialog(conference: Conference): unknown;
  /** Sends the invitation to chats that the user chooses. */
  showShareConferenceDialog(conferenceNumber: string, onDone?: () => unknown): unknown;
  /** Invites more people to a meeting that runs. */
  showConferenceInviteDialog(
    conferenceNumber: string,
    excludeIds: readonly number[],
    onDone?: () => unknown,
  ): unknown;
  joinConference(conferenceNumber: string): unknown;
  /** The number in groups, as people read it out. */
  addSpaceForConferenceNumber(conferenceNumber: string): string;
}

const openers: Partial<Openers> = {};

export function registerOpeners(added: Partial<Openers>): void {
  Object.assign(openers, added);
}

export const getOpener = <Name extends keyof Openers>(name: Name): Openers[Name] | undefined =>
  openers[name];
