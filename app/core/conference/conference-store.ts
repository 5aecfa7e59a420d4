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
  get chatInvitedConference(): ReadonlyMap<string, Conference> {
    const calls = [...this.invitedConferenceMap.values()];
    return new Map(calls.flatMap((call) => (call.cgid ? [[call.cgid, call]] : [])));
  }

  get hasInvitedConference(): boolean {
    return this.invitedConferenceMap.size > 0;
  }

  /**
   * Replaces an earlier call by the same person. Otherwise, somebody could start hundreds of calls,
   * which would ring until each one is ignored.
   */
  addInvitedConference(conference: Conference): void {
    for (const { number, openedBy } of [...this.invitedConferenceMap.values()]) {
      if (openedBy === conference.openedBy) this.invitedConferenceMap.delete(number);
    }
    this.invitedConferenceMap.set(conference.number, conference);
    announceConferenceUpdate();
  }

  removeInvitedConference(number: string): void {
    this.invitedConferenceMap.delete(number);
    announceConferenceUpdate();
  }

  clear(): void {
    this.invitedConferenceMap.clear();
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
