/** The modules for members, updates and the network check, with those of the session. */
import "./session-page";
import * as depts from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import { diagnoseNetwork } from "@/core/server/net-diagnostics";
import * as updater from "@/core/updater";

depts.startDeptsStore();

const people = { membersStore, ...depts, ...updater, diagnoseNetwork };

export type PeoplePage = typeof people;

declare global {
  var peoplePage: PeoplePage;
}
globalThis.peoplePage = people;
