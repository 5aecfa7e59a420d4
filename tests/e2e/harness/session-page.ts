/** The session's modules without any interface. Tests load this bundle into an empty page. */
import config from "@/config";
import { db, registerRecordSchema } from "@/core/db";
import { entitySchema } from "@/core/db/entity";
import { events } from "@/core/events";
import { initLang, lang } from "@/core/lang";
import { membersStore, startMembersStore } from "@/core/members/members-store";
import profile from "@/core/profile";
import * as userStore from "@/core/profile/user-store";
import server, * as session from "@/core/server";
import { requestServerInfo } from "@/core/server/server-api";
import { CodedError } from "@/utils/coded-error";

type Told = readonly [name: string, ...details: unknown[]];

const told: Told[] = [];
const note = (name: string, ...details: unknown[]) => told.push([name, ...details]);

events.on("server.user.login", (_, error, isReconnect) =>
  note("login", error?.code ?? null, isReconnect),
);
events.on("server.user.logout", (_, code, reason, unexpected) =>
  note("logout", code, reason, unexpected),
);
events.on("server.user.reconnect", () => note("reconnect"));
events.on("server.user.loginOnOhterDevice", (device) => note("other device", device));

interface Outcome {
  readonly account?: string;
  readonly code?: string;
  /** The message shown to the user. */
  readonly text?: string;
}

/** Converts the outcome to plain data, since only that can leave the page. */
async function outcomeOf(login: Promise<{ readonly account: string }>): Promise<Outcome> {
  try {
    return { account: (await login).account };
  } catch (error) {
    const { code } = CodedError.create(error);
    return { code, text: lang.error(error) };
  }
}

// The database needs a schema for each table, and the chat modules aren't loaded here.
for (const table of ["Chat", "ChatMessage"] as const) registerRecordSchema(table, entitySchema);
startMembersStore();
session.startServer();

const members = {
  ready: initLang(),
  config,
  ...session,
  ...userStore,
  server,
  profile,
  events,
  db,
  lang,
  membersStore,
  requestServerInfo,
  told,
  outcomeOf,
};

export type TestPage = typeof members;

declare global {
  var testPage: TestPage;
}
globalThis.testPage = members;
