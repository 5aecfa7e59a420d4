/** A client's message. `fields` holds all that aren't listed here. */
export interface Request {
  method: string;
  params: unknown;
  rid?: string;
  userID?: number;
  module?: string;
  version: string;
  device: string;
  lang: string;
  fields: Record<string, unknown>;
}

/** The server's message. A reply has the request's `rid`, a push has none. */
export interface Answer {
  method: string;
  rid?: string;
  result?: "success" | "fail";
  data?: unknown;
  message?: string;
  pager?: unknown;
  sessionID?: string;
  reason?: number;
  device?: string;
  module?: string;
  code?: string;
}

/**
 * A class of its own lets a caller tell an invalid request from other errors with `instanceof`.
 */
export class BadRequest extends Error {}

/** Throws `BadRequest` with a description if the request is invalid. */
export function readRequest(value: unknown): Request {
  // `typeof` also gives "object" for null and for arrays, so both need their own test.
  if (typeof value !== "object" || value === null || Array.isArray(value)) {
    throw new BadRequest("a request is an object");
  }
  // A field that gets its own name here disappears from `fields`.
  const { method, params, rid, userID, module, version, device, lang, ...fields } = value as Record<
    string,
    unknown
  >;
  if (typeof method !== "string" || method === "") throw new BadRequest("method is missing");
  if (method !== method.toLowerCase()) throw new BadRequest("method is written in lower case");
  // `text` lets undefined pass, so `??` turns absence into an error, while an empty string counts
  // as present. Null is refused as a wrong type, so absent fields have to arrive as undefined.
  return {
    method,
    params,
    rid: text("rid", rid),
    userID: integer("userID", userID),
    module: text("module", module),
    version: text("version", version) ?? missing("version"),
    device: text("device", device) ?? missing("device"),
    lang: text("lang", lang) ?? missing("lang"),
    fields,
  };
}

function text(name: string, value: unknown): string | undefined {
  if (value === undefined || typeof value === "string") return value;
  throw new BadRequest(`${name} is a text`);
}

/**
 * 7 and undefined pass; "7", 1.5 and null are refused, as are numbers beyond 2^53 - 1.
 */
function integer(name: string, value: unknown): number | undefined {
  if (value === undefined || Number.isSafeInteger(value)) return value as number | undefined;
  throw new BadRequest(`${name} is a whole number`);
}

/**
 * The return type `never` gives `text(...) ?? missing(...)` the type string.
 */
function missing(name: string): never {
  throw new BadRequest(`${name} is missing`);
}
