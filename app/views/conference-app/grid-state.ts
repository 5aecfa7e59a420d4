/** Filter and page of the meeting list. The state is kept when the page is closed. */
import { atom } from "jotai";
import { jotaiStore } from "@/views/common/jotai-store";

export type ConferenceListType = "immediate" | "scheduled";

export interface ConferenceAppGridState {
  /** Category in the server's list. It differs from the type of a single meeting. */
  readonly type: ConferenceListType;
  readonly createByMe: boolean;
  /** Starts with 1. */
  readonly pageID: number;
  readonly recPerPage: number;
}

export const conferenceAppGridStateAtom = atom<ConferenceAppGridState>({
  type: "immediate",
  createByMe: false,
  pageID: 1,
  recPerPage: 9,
});

/** Increased to load the list again. */
export const conferenceAppGridUpdateAtom = atom(0);

export const updateConferenceGrid = (): void =>
  jotaiStore.set(conferenceAppGridUpdateAtom, (count) => count + 1);
