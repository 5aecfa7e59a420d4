import { ROLES } from "@dev-server/company/departments";
import type { Person } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import { issueToken } from "@dev-server/login/credentials";
import { kick } from "@dev-server/login/socket-login";
import { z } from "zod";
import { type Asking, ids, type Method, method, nothing, Refusal } from "./method";
import { onePage, page } from "./pages";
import { memberRecord } from "./records";

const STATUSES = ["", "online", "offline", "busy", "away", "meeting", "logged"] as const;

/** Clients also send the id as it stands in their routes. */
const dept = z.union([z.int().min(0), z.string().regex(/^\d+$/).transform(Number)]);

const own = z.strictObject({
  account: z.string(),
  status: z.enum(STATUSES),
  realname: z.string().max(200).optional(),
  email: z.string().optional(),
  phone: z.string().optional(),
  mobile: z.string().optional(),
  site: z.string().optional(),
  weixin: z.string().optional(),
  qq: z.string().optional(),
  address: z.string().optional(),
  gender: z.enum(["f", "m", "u", ""]).optional(),
  avatar: z.string().optional(),
  password: z
    .string()
    .regex(/^[0-9a-f]{32}$/)
    .optional(),
});

export const peopleMethods: Record<string, Method> = {
  usergetauthtoken: method({
    params: z.tuple([z.string(), z.string()]),
    run: ({ context, person }) => ({ data: issueToken(context, person.id) }),
  }),

  userrenewauthtoken: method({
    params: z.tuple([z.string(), z.string()]),
    run({ context, connection, person }) {
      const token = issueToken(context, person.id, connection.session.authToken);
      connection.session.authToken = token;
      return { data: token };
    },
  }),

  userupdate: method({ params: z.tuple([own]), run: updateOwn }),

  usersubscribe: method({
    params: nothing,
    fields: z.strictObject({ type: z.literal("userupdate"), objects: ids }),
    run({ connection }, _, { objects }) {
      for (const person of objects) connection.subscriptions.add(person);
      return undefined;
    },
  }),

  usergetlist: method({
    params: z.tuple([ids]),
    run({ context }, [wanted]) {
      const people = wanted.flatMap((one) => context.store.person(one) ?? []);
      return { data: people.map((person) => memberRecord(context, person)) };
    },
  }),

  usersearch: method({
    params: z.tuple([
      z.string(),
      z.strictObject({
        dept: dept.default(0),
        chat: z.string().optional(),
        exclude: ids.default([]),
        limit: z.int().min(0).default(0),
        pager: page.nullish(),
      }),
      z.literal(true),
    ]),
    run({ context: { store } }, [text, { chat, limit, pager, ...query }]) {
      const within = chat ? store.chat(chat) : undefined;
      const among = chat && within?.type !== "system" ? (within?.members ?? []) : undefined;
      const found = store.peopleIndex.find({ text, among, ...query });
      if (!pager) return { data: limit > 0 ? found.slice(0, limit) : found };
      return onePage(found, pager);
    },
  }),

  usergetlistbydept: method({
    params: z.tuple([dept, page, z.literal(""), ids, z.boolean().optional()]),
    run: ({ context }, [dept, pager, , exclude, onlyThisDept = false]) =>
      onePage(context.store.peopleIndex.find({ dept, onlyThisDept, exclude }), pager),
  }),

  sysgetdepts: method({
    params: nothing,
    run: ({ context }) => ({
      data: { roles: ROLES, depts: context.store.company.departments.all },
    }),
  }),
};

function updateOwn(asking: Asking, [changes]: [z.output<typeof own>]) {
  const { context, connection, person } = asking;
  const { account, status, password, ...fields } = changes;
  if (account.toLowerCase() !== person.account) throw new Refusal("This is not your account.");
  if (password !== undefined) {
    if (person.ldap) throw new Refusal("Your password is kept by the company's directory.");
    changePassword(asking, password);
  }
  if (Object.keys(fields).length > 0) {
    context.store.change({ kind: "person", id: person.id, fields });
  }
  if (status !== "") connection.status = status;
  const data = { id: person.id, ...fields, ...(status === "" ? {} : { status }) };
  pushPerson(context, data, connection);
  return { data };
}

/** Pushes a person's changed fields to their clients and to everybody who watches them. */
export function pushPerson(
  { connections }: Context,
  data: Partial<Person> & Pick<Person, "id">,
  except?: Connection,
): void {
  const push = { method: "userupdate", data };
  connections.pushToPerson(data.id, push, except);
  connections.pushToSubscribers(data.id, push);
}

/** Logs out this person's other clients and revokes their login tokens. */
function changePassword({ context, connection, person }: Asking, passwordDigest: string): void {
  const { store, connections } = context;
  const kept = store.tokensOf(person.id).filter((t) => t.token === connection.session.authToken);
  store.change({ kind: "person", id: person.id, fields: { passwordDigest } });
  store.change({ kind: "tokens", id: person.id, tokens: kept });
  for (const other of connections.of(person.id)) {
    if (other !== connection) kick(context, other, 2);
  }
}
