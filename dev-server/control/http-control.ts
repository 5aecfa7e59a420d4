import { createServer, type Server } from "node:http";
import { json } from "node:stream/consumers";
import { z } from "zod";
import type { Actions } from "./actions";
import type { Control } from "./control";
import { ruleSchema } from "./rules";

interface Operation {
  args: z.ZodType<unknown[]>;
  run: (args: unknown[]) => unknown;
}

const account = z.string();
const text = z.string();
const noise = z.strictObject({
  account,
  statuses: z.number().optional(),
  messages: z.number().optional(),
  cgid: z.string().optional(),
});
const some = z.record(z.string(), z.unknown());

/** What tests in another process can call. */
function operations(control: Control, actions: Actions): Readonly<Record<string, Operation>> {
  const operation = <S extends z.ZodTuple>(
    args: S,
    run: (...args: z.output<S>) => unknown,
  ): Operation => ({ args, run: (given) => run(...(given as z.output<S>)) });
  const none = z.tuple([]);
  return {
    addRule: operation(z.tuple([ruleSchema]), (rule) => void control.rules.add(rule)),
    clearRules: operation(none, () => control.rules.clear()),
    refuseLogins: operation(
      z.tuple([z.int(), text.default(""), account.optional()]),
      (status, body, who) => control.refuseLogins(status, body, who),
    ),
    allowLogins: operation(none, () => control.allowLogins()),
    askForRenewal: operation(z.tuple([account]), (who) => control.askForRenewal(who)),
    setServerInfo: operation(z.tuple([some]), (info) => {
      control.serverInfo = info;
    }),
    arrived: operation(z.tuple([text.optional()]), (method) => control.arrived(method)),
    wrong: operation(none, () => control.wrong()),
    forget: operation(none, () => control.forget()),
    write: operation(z.tuple([account, text, text, some.optional()]), (who, cgid, content, more) =>
      actions.write(who, cgid, content, more),
    ),
    ask: operation(
      z.tuple([account, text, z.unknown(), some.optional()]),
      (who, method, params, fields) => actions.ask(who, method, params, fields),
    ),
    push: operation(z.tuple([account, z.looseObject({ method: text })]), (who, message) =>
      actions.push(who, message),
    ),
    notify: operation(z.tuple([account, some]), (who, about) => actions.notify(who, about)),
    kick: operation(z.tuple([account, z.int()]), (who, reason) => actions.kick(who, reason)),
    cut: operation(z.tuple([account.optional()]), (who) => actions.cut(who)),
    changePassword: operation(z.tuple([account, text]), (who, password) =>
      actions.changePassword(who, password),
    ),
    setDisabled: operation(z.tuple([account, z.boolean()]), (who, disabled) =>
      actions.setDisabled(who, disabled),
    ),
    setStatus: operation(z.tuple([account, text]), (who, status) => actions.setStatus(who, status)),
    startNoise: operation(z.tuple([noise]), (about) => actions.startNoise(about)),
    stopNoise: operation(none, () => actions.stopNoise()),
    deletePerson: operation(z.tuple([account]), (who) => actions.deletePerson(who)),
    shiftClock: operation(z.tuple([z.int()]), (time) => actions.shiftClock(time)),
    messages: operation(z.tuple([text, z.int().optional()]), (cgid, from) =>
      actions.messages(cgid, from),
    ),
    chatNamed: operation(z.tuple([text]), (name) => actions.chatNamed(name)),
  };
}

/** Serves `POST /<operation>` with the arguments as a JSON list, and responds with JSON. */
export function createControlServer(control: Control, actions: Actions): Server {
  const known = operations(control, actions);
  return createServer(async (request, response) => {
    const answer = (status: number, value: unknown) =>
      response
        .writeHead(status, { "content-type": "application/json" })
        .end(JSON.stringify(value ?? null));
    const name = request.url?.slice(1) ?? "";
    // Only browsers send an origin, and no web page may control the server.
    if (request.headers.origin !== undefined) return answer(403, "no web pages");
    if (request.method !== "POST" || !Object.hasOwn(known, name)) return answer(404, "unknown");
    try {
      const args = known[name]?.args.parse(await json(request)) ?? [];
      answer(200, known[name]?.run(args));
    } catch (error) {
      answer(400, String((error as Error).message));
    }
  });
}
