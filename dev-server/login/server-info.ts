import type { Context } from "@dev-server/context";
import { compareVersions } from "@dev-server/versions";
import { API_SCHEME } from "@dev-server/wire/api-scheme";
import { z } from "zod";
import { checkLogin, issueToken } from "./credentials";
import { LoginRefused } from "./refused";

const SERVER_NAMES = ["", "demo"];

/** Older servers don't know this request, and respond with an error. */
const ANSWERS_SINCE = "3.0";

/** What packages may do for these people. For all others, they only get the lowest level. */
const PACKAGE_PERMISSIONS: Readonly<Record<string, readonly string[]>> = {
  mia: ["@L6"],
  tom: ["@L3", "-members"],
  admin: ["@L7"],
};

const question = z.strictObject({
  method: z.literal("sysgetserverinfo"),
  params: z.tuple([z.string(), z.string(), z.string(), z.string()]),
  version: z.string(),
  device: z.string(),
  lang: z.string(),
});

/** First step of a login: checks the key and creates the session for the WebSocket. */
export function serverInfo(context: Context, body: string, root: string): Record<string, unknown> {
  const { clock, options, sessions } = context;
  if (compareVersions(options.version, ANSWERS_SINCE) < 0) {
    throw new LoginRefused(500, "map[push:<nil> update:map[]]\n");
  }
  const asked = readQuestion(body);
  if (!asked) {
    context.control.noteFault({ account: "", method: "serverInfo", problem: "not a question" });
    throw new LoginRefused(400, "Bad request\n");
  }
  const [serverName, account, key] = asked.params;
  if (!SERVER_NAMES.includes(serverName)) {
    const text = `[VerifyLogin] backend server [${serverName}] cannot found. \n`;
    throw new LoginRefused(400, `Verify authentication credentials error: ${text}`);
  }
  const { person, authToken } = checkLogin(context, account, key);
  const newToken = authToken ? undefined : issueToken(context, person.id);
  const { device, lang } = asked;
  const session = sessions.begin({
    person: person.id,
    device,
    lang,
    serverName,
    authToken: authToken ?? newToken,
  });
  return {
    token: session.token,
    chatPort: portOf(new URL(root)),
    version: options.version,
    uploadFileSize: options.uploadLimit,
    backend: options.backend,
    backendURL: `${root}backend/`,
    company: "Tavrix",
    permissions: ["integration/office", ...(PACKAGE_PERMISSIONS[person.account] ?? [])],
    integration: ["collaboraOffice"],
    serverTime: clock.now(),
    enableClientAES: options.cipher,
    dismissedGroupLife: 90,
    ...(newToken ? { authToken: newToken } : {}),
    authTokenLifetime: options.authTokenLifetime,
    authTokenAuthWindow: options.authTokenWindow,
    tokenNeedRenew: context.control.wantsRenewal(person.account),
    ...(options.scheme ? { apiScheme: API_SCHEME } : {}),
    ...(options.conference === "off"
      ? {}
      : { conference: { domain: options.conference || new URL(context.address).host } }),
    ...context.control.serverInfoFor(person.account),
  };
}

const portOf = ({ port, protocol }: URL) => Number(port) || (protocol === "https:" ? 443 : 80);

/**
 * The body is "data=" and raw JSON, not an encoded form: a password may contain "&", "+" and "%".
 */
function readQuestion(body: string): z.output<typeof question> | undefined {
  if (!body.startsWith("data=")) return undefined;
  try {
    return question.parse(JSON.parse(body.slice("data=".length)));
  } catch {
    return undefined;
  }
}
