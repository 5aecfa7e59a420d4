import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import { compareVersions } from "@dev-server/versions";
import type { Answer, Request } from "@dev-server/wire/envelope";
import { administrationMethods } from "./administration";
import { appMethods } from "./apps";
import { chatMethods } from "./chats";
import { conferenceMethods } from "./conferences";
import { groupMethods } from "./groups";
import { messageMethods } from "./messages";
import { type Method, Misuse, Refusal } from "./method";
import { peopleMethods } from "./people";
import { settingsMethods } from "./settings";
import { transferMethods } from "./transfers";

export const METHODS: Readonly<Record<string, Method>> = {
  ...peopleMethods,
  ...settingsMethods,
  ...chatMethods,
  ...groupMethods,
  ...administrationMethods,
  ...messageMethods,
  ...transferMethods,
  ...appMethods,
  ...conferenceMethods,
};

/** Runs a request of a logged-in client. Invalid requests are refused and recorded for tests. */
export function answer(context: Context, connection: Connection, request: Request) {
  const person = context.store.person(connection.session.person);
  const name = request.module ? `${request.module}/${request.method}` : request.method;
  const known = Object.hasOwn(METHODS, name) ? METHODS[name] : undefined;
  const fail = (message: string): Answer => ({
    method: request.method,
    rid: request.rid,
    module: request.module,
    result: "fail",
    message,
  });
  const wrong = (problem: string): Answer => {
    context.control.noteFault({ account: connection.account, method: name, problem });
    return fail(problem);
  };
  if (!person) return fail("You are no longer known here.");
  if (!known || compareVersions(known.since, context.options.version) > 0) {
    return wrong(`Unknown method ${name}`);
  }
  if (request.userID !== undefined && request.userID !== person.id) {
    return wrong("userID is not the id of who is logged in");
  }
  const params = known.params.safeParse(request.params);
  if (!params.success) return wrong(`params: ${firstProblem(params.error)}`);
  const fields = known.fields.safeParse(request.fields);
  if (!fields.success) return wrong(`fields: ${firstProblem(fields.error)}`);
  try {
    const reply = known.run({ context, connection, person, request }, params.data, fields.data);
    if (!reply) return undefined;
    const { method, rid } = request;
    return { method, rid, result: "success", ...reply } satisfies Answer;
  } catch (error) {
    if (error instanceof Misuse) return wrong(error.message);
    if (error instanceof Refusal) return fail(error.message);
    // A failing request must not end the server.
    console.error(error);
    return wrong(`The server failed at ${name}: ${(error as Error).message}`);
  }
}

function firstProblem(error: { issues: readonly { path: PropertyKey[]; message: string }[] }) {
  const [issue] = error.issues;
  return issue ? `${issue.path.join(".")} ${issue.message}`.trim() : "not as expected";
}
