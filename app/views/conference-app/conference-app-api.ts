import { type Conference, readConference } from "@/core/conference/conference";
import { socket } from "@/core/server/app-socket";
import { isRecord } from "@/utils/is-record";
import type { ConferenceAppGridState } from "./grid-state";

export interface ConferencePager {
  readonly pageID: number;
  readonly recPerPage: number;
  readonly recTotal: number;
}

export interface ConferencePage {
  readonly conferences: readonly Conference[];
  readonly pager: ConferencePager;
}

const UNREADABLE: ConferencePage = {
  conferences: [],
  pager: { pageID: 1, recPerPage: 8, recTotal: 8 },
};

function readPager(value: unknown): ConferencePager | undefined {
  const { pageID, recPerPage, recTotal } = isRecord(value) ? value : {};
  const isWhole =
    typeof pageID === "number" && typeof recPerPage === "number" && typeof recTotal === "number";
  return isWhole ? { pageID, recPerPage, recTotal } : undefined;
}

/** Reads a page of the meeting list. Invalid meetings are skipped. */
export function readConferencePage(answer: unknown): ConferencePage {
  const { conferences, pager } = isRecord(answer) ? answer : {};
  const known = readPager(pager);
  if (!Array.isArray(conferences) || !known) {
    console.warn("The list of meetings can't be read.", answer);
    return UNREADABLE;
  }
  return { conferences: conferences.flatMap((entry) => readConference(entry) ?? []), pager: known };
}

export async function getConferenceByCondition({
  type,
  createByMe,
  pageID,
  recPerPage,
}: ConferenceAppGridState): Promise<ConferencePage> {
  return readConferencePage(
    await socket.sendAndListen({
      method: "conferenceGetByCondition",
      params: [type, { isCreateByMe: createByMe }, { pageID, recPerPage }],
    }),
  );
}
