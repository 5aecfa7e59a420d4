/**
 * Masks keys, passwords, tokens and session ids in values that are logged, shown or copied. Values
 * without secrets are returned unchanged.
 */

const MASK = "***";
const MAX_DEPTH = 10;

const SECRET_WORDS =
  "password|passwd|pwd|token|secret|auth_?key(?:forserver|info)?|session_?id|api_?key|private_?key|cipher_?(?:iv|key)|authorization|cookie";
const SECRET_NAME = new RegExp(`^(?:[\\w-]*(?:${SECRET_WORDS})|sid(?:-.*)?)$`, "i");

/** Position of the secret in the parameters of chat server requests. */
const SECRET_PARAMS: Readonly<Record<string, number>> = { userlogin: 2, sysgetserverinfo: 2 };
const SECRET_REPLIES: ReadonlySet<unknown> = new Set([
  "syssessionid",
  "usergetauthtoken",
  "userrenewauthtoken",
]);

const TEXT_RULES: readonly (readonly [RegExp, string])[] = [
  // Stored keys, which begin with a marker.
  [/(%%%(?:PWD|TOKEN)_FLAG%%%\s*)[^\s"'&]+/g, `$1${MASK}`],
  [/(\/\/[^\s/:@]*:)[^\s/@]+(?=@)/g, `$1${MASK}`],
  [/(\bauthorization["']?\s*[:=]\s*["']?(?:(?:basic|bearer)\s+)?)[^\s"',;]+/gi, `$1${MASK}`],
  // Fields of a query, cookie or form, also if the whole address is encoded.
  [
    new RegExp(
      `((?:${SECRET_WORDS})(?:=|%3D)|\\bsid(?:-\\w+)?(?:=|%3D))(?:(?!%26)[^\\s&;"'<>#])+`,
      "gi",
    ),
    `$1${MASK}`,
  ],
  [new RegExp(`((?:${SECRET_WORDS})"\\s*:\\s*")[^"]+`, "gi"), `$1${MASK}`],
  // Path-style addresses of the back end, which contain the key between separators.
  [/(\b(?:im[-_/.]authorize|integration[-_/.]wopi))[-_/.][^\s"'<>]+/g, `$1-${MASK}`],
];

/** A login token or a key derived from one. */
const WHOLE_TOKEN = /^[\da-z]{64}$/i;

function maskText(text: string): string {
  if (WHOLE_TOKEN.test(text)) return MASK;
  if (/^\s*[[{]/.test(text)) {
    try {
      const value: unknown = JSON.parse(text);
      const masked = maskValue(value, []);
      return masked === value ? text : JSON.stringify(masked);
    } catch {
      // Not valid JSON, so the text rules apply.
    }
  }
  return TEXT_RULES.reduce((masked, [pattern, mask]) => masked.replace(pattern, mask), text);
}

const maskField = (name: string, value: unknown, path: readonly object[]): unknown => {
  const isSecret = SECRET_NAME.test(name) && value && typeof value !== "boolean";
  if (isSecret && typeof value !== "function") return MASK;
  return maskValue(value, path);
};

/** Masks secrets in chat server messages whose field names don't reveal them. */
function maskMessage(entries: [string, unknown][]): [string, unknown][] {
  const method = String(entries.find(([name]) => name === "method")?.[1]).toLowerCase();
  const secretParam = Object.hasOwn(SECRET_PARAMS, method) ? SECRET_PARAMS[method] : undefined;
  return entries.map(([name, value]) => {
    if (name === "params" && secretParam !== undefined && Array.isArray(value)) {
      return [name, value.map((param, index) => (index === secretParam ? MASK : param))];
    }
    return name === "data" && value && SECRET_REPLIES.has(method) ? [name, MASK] : [name, value];
  });
}

const isOpaque = (value: object): boolean =>
  ArrayBuffer.isView(value) ||
  value instanceof ArrayBuffer ||
  value instanceof Date ||
  (typeof Blob !== "undefined" && value instanceof Blob) ||
  (typeof EventTarget !== "undefined" && value instanceof EventTarget);

function maskValue(value: unknown, path: readonly object[]): unknown {
  if (typeof value === "string") return maskText(value);
  if (typeof value !== "object" || value === null || isOpaque(value)) return value;
  if (path.includes(value) || path.length > MAX_DEPTH) return "…";
  const inner = [...path, value];
  if (Array.isArray(value)) {
    const masked = value.map((element) => maskValue(element, inner));
    return masked.some((element, index) => element !== value[index]) ? masked : value;
  }
  const { name, message, stack }: Partial<Error> = value instanceof Error ? value : {};
  const own = Object.entries(value);
  const fields =
    value instanceof Error ? Object.entries({ name, message, stack }).concat(own) : own;
  const masked = maskMessage(fields).map(([field, content]): [string, unknown] => [
    field,
    maskField(field, content, inner),
  ]);
  return masked.some(([, content], index) => content !== fields[index]?.[1])
    ? Object.fromEntries(masked)
    : value;
}

export function maskSecrets(text: string): string;
export function maskSecrets(value: unknown): unknown;
export function maskSecrets(value: unknown): unknown {
  return maskValue(value, []);
}
