/** Calls that the user has neither answered nor declined. */
import { atom, getDefaultStore } from "jotai";
import type { Conference } from "./conference";

/** Increases when the pending calls or the meeting window change, so that views render again. */
export const conferenceUpdateAtom = atom(0);

export const announceConferenceUpdate = (): void =>
  getDefaultStore().set(conferenceUpdateAtom, (count) => count + 1);

export const onConferenceUpdate = (listener: () => void): (() => void) =>
  getDefaultStore().sub(conferenceUpdateAtom, listener);

export class ConferenceStore {
  readonly invitedConferenceMap = new Map<string, Conference>();
  /** The latest call of each chat, by the chat's gid. */
  readonly chatInvitedConference = new Map<string, Conference>();

  get hasInvitedConference(): boolean {
    return this.invitedConferenceMap.size > 0;
  }

  addInvitedConference(conference: Conference): void {
    this.invitedConferenceMap.set(conference.number, conference);
    if (conference.cgid) this.chatInvitedConference.set(conference.cgid, conference);
    announceConferenceUpdate();
  }

  removeInvitedConference(number: string): void {
    const cgid = this.invitedConferenceMap.get(number)?.cgid;
    this.invitedConferenceMap.delete(number);
    if (cgid) this.chatInvitedConference.delete(cgid);
    announceConferenceUpdate();
  }

  clear(): void {
    this.invitedConferenceMap.clear();
    this.chatInvitedConference.clear();
    announceConferenceUpdate();
  }

  getChatInvitedConference(cgid: string): Conference | undefined {
    return this.chatInvitedConference.get(cgid);
  }

  isConferenceInvited(number: string): boolean {
    return this.invitedConferenceMap.has(number);
  }
}

export const conferenceStore = new ConferenceStore();

/** The meeting that this user is ending. Its window closes by itself. */
export const activeCloseConference = { number: "" };
