/**
 * Dialogs that the core opens without importing their views, and functions of folders that the
 * chats must not import. `app/views/dialogs.ts` implements them.
 */
import type { ReactNode } from "react";
import type { Conference } from "@/core/conference/conference";
import type { FileData } from "@/core/files/file-data";
import type { Chat } from "@/core/im/chat";

export interface MemberSelectOptions {
  readonly chatGid?: string;
  /** Id of the member who is selected at the beginning. */
  readonly selection?: number | null;
  readonly excludes?: readonly number[];
  readonly selectTip?: string;
}

export interface SendModeOptions {
  /** The recipient is the user. */
  readonly isMe: boolean;
  /** Offer a direct transfer between the clients. */
  readonly useP2p: boolean;
}

/** Progress of sending content to several chats. */
export interface ShareProgress {
  readonly view: ReactNode;
  setCurrent(count: number): void;
}

export interface Dialogs {
  showCreateChatDialog(): unknown;
  showAddCategoryDialog(): unknown;
  showChatArchiveDialog(chat: Chat): unknown;
  showChatMergeDialog(gid: string, name: string | undefined): unknown;
  /** Returns the id of the chosen member. */
  showMemberSelectDialog(options: MemberSelectOptions): Promise<number | null | undefined>;
  showConfirmSendModeDialog(files: readonly FileData[], options: SendModeOptions): Promise<boolean>;
  createShareProgress(langKey: string, total: number): ShareProgress;
  /** Offers files for a direct transfer to the other member of a one-to-one chat. */
  sendFilesByRTC(files: readonly File[], chat: Chat): unknown;
  createConferenceProcedures(): unknown;
  showDetachedConferenceJoinDialog(): unknown;
  showConferenceAppointmentDialog(): unknown;
  showConferenceAppointmentEditDialog(conference: Conference): unknown;
  showConferenceDetailDialog(conference: Conference): unknown;
  /** Sends the invitation to chats that the user chooses. */
  showShareConferenceDialog(conferenceNumber: string, onDone?: () => unknown): unknown;
  /** Invites more members to a running meeting. */
  showConferenceInviteDialog(
    conferenceNumber: string,
    excludeIds: readonly number[],
    onDone?: () => unknown,
  ): unknown;
  joinConference(conferenceNumber: string): unknown;
}

/** Set before the services start. */
export let dialogs: Dialogs;

export function fillDialogs(table: Dialogs): void {
  dialogs = table;
}
