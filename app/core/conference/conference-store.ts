/** The calls that the user has neither answered nor ignored. */
import { atom, getDefaultStore } from "jotai";
import type { Conference } from "./conference";

/** Counts changes of the pending calls and of the meeting's window; views draw anew when it does. */
export const conferenceUpdateAtom = atom(0);

export const announceConferenceUpdate = (): void =>
  getDefaultStore().set(conferenceUpdateAtom, (count) => count + 1);

export const onConferenceUpdate = (listener: () => void): (() => void) =>
  getDefaultStore().sub(conferenceUpdateAtom, listener);

export class ConferenceStore {
  readonly invitedConferenceMap = new Map<string, Conference>();
  /** By chat. Of several calls in one chat it holds the latest. */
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

/** The meeting that this user is ending for everybody: its window needs no help to close. */
export const activeCloseConference = { number: "" };
