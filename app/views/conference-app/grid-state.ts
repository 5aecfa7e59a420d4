/** Which meetings the page lists. The choice outlasts the page: it belongs to the window. */
import { atom } from "jotai";
import { jotaiStore } from "@/views/common/jotai-store";

export type ConferenceListType = "immediate" | "scheduled";

export interface ConferenceAppGridState {
  /** What the server goes by; no type of a single meeting. */
  readonly type: ConferenceListType;
  readonly createByMe: boolean;
  /** Starts at 1. */
  readonly pageID: number;
  readonly recPerPage: number;
}

export const conferenceAppGridStateAtom = atom<ConferenceAppGridState>({
  type: "immediate",
  createByMe: false,
  pageID: 1,
  recPerPage: 9,
});

/** The list is fetched anew whenever this count grows. */
export const conferenceAppGridUpdateAtom = atom(0);

export const updateConferenceGrid = (): void =>
  jotaiStore.set(conferenceAppGridUpdateAtom, (count) => count + 1);
