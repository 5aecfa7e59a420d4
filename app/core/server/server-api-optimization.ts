/** Encodes and decodes messages in the compact format, for servers that provide a scheme. */
import type { ApiScheme, User } from "@/core/profile/user";
import { DEBUG_V } from "@/utils/debug";
import { JSONOptimizer } from "@/utils/json-optimizer";
import { maskSecrets } from "@/utils/mask-secrets";
import { VersionSupport } from "./feature-versions";
import { SocketMessage } from "./socket-message";

const REQUEST_FALLBACK = "requestPack";
const RESPONSE_FALLBACK = "responsePack";

/** Sizes with and without the compact format. Only measured at the most detailed log level. */
export interface PerfData {
  sendSize: number;
  encodedSize: number;
  receiveSize: number;
  decodedSize: number;
}

const optimizers = new WeakMap<ApiScheme, JSONOptimizer>();

/** Returns undefined if the user's server only supports plain JSON. */
export function getJSONOptimizer({ apiScheme }: User): JSONOptimizer | undefined {
  if (!apiScheme) return undefined;
  const known = optimizers.get(apiScheme);
  if (known) return known;
  const optimizer = new JSONOptimizer(apiScheme);
  optimizers.set(apiScheme, optimizer);
  return optimizer;
}

function logSizes(direction: string, name: string, full: number, compact: number): void {
  const percent = full ? Math.round((compact / full) * 100) : 100;
  console.color(
    `Socket ${direction}`,
    "tealBg",
    name,
    "tealPale",
    `${compact} of ${full} B, ${percent}%`,
    "",
  );
}

function logFailure(title: string, name: string, error: unknown): void {
  console.collapse(title, "redBg", name, "redPale");
  console.error(maskSecrets(error instanceof Error ? (error.stack ?? error.message) : error));
  console.groupEnd();
}

/** Returns a request as text, in the compact format if the server supports it. */
export function encodeSocketMessage(
  user: User,
  message: SocketMessage,
  perfData?: PerfData,
): string {
  const optimizer = getJSONOptimizer(user);
  if (!optimizer) return message.json;
  const { requestSchemeName } = message;
  try {
    const text = optimizer.encodeToJSON(requestSchemeName, message.requestData, REQUEST_FALLBACK);
    if (DEBUG_V && perfData) {
      const { length } = message.json;
      perfData.sendSize += length;
      perfData.encodedSize += text.length;
      logSizes("encoded", requestSchemeName, length, text.length);
    }
    // The server reads the name of the back end before it decodes the message.
    const isLogin = requestSchemeName === "userloginRequest";
    const isNamed = isLogin && user.isVersionSupport(VersionSupport.prependServerName);
    return isNamed ? user.serverName + text : text;
  } catch (error) {
    logFailure("Encode ERROR", requestSchemeName, error);
    throw error;
  }
}

const parseText = (data: unknown): unknown => (typeof data === "string" ? JSON.parse(data) : data);

/** Decodes a received frame. Returns undefined if it contains no valid message. */
export function decodeSocketMessage(
  user: User | undefined,
  data: unknown,
  perfData?: PerfData,
): SocketMessage | undefined {
  try {
    const value = parseText(data);
    const optimizer = user && Array.isArray(value) && getJSONOptimizer(user);
    const decoded = optimizer ? optimizer.decode(value, null, RESPONSE_FALLBACK) : value;
    const message = SocketMessage.receive(decoded);
    if (DEBUG_V && perfData && optimizer && message) {
      const [compact, full] = [JSON.stringify(value).length, JSON.stringify(decoded).length];
      perfData.receiveSize += compact;
      perfData.decodedSize += full;
      logSizes("decoded", message.apiName, full, compact);
    }
    return message;
  } catch (error) {
    logFailure("Decoded ERROR", "", error);
    return undefined;
  }
}
