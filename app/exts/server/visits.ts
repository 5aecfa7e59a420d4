/** Asks the server for the addresses of its apps. */
import { isUserVerified } from "@/core/profile";
import { type SocketHandler, socket } from "@/core/server/app-socket";
import { failWhenOffline } from "@/core/server/request-failures";
import { SocketMessage } from "@/core/server/socket-message";
import type { CheckedExtension } from "@/exts/exts-runtime";
import { CodedError, Codes } from "@/utils/coded-error";

type Entry = string | (Pick<CheckedExtension, "name"> & { readonly entryID?: unknown });

let session = new AbortController();
/** Requests are sent one after the other. */
let latest: Promise<unknown> = Promise.resolve();

/** Returns the address, or false. */
export const handleVisit: SocketHandler = ({ data, isSuccess }) =>
  isUserVerified() && isSuccess && data ? data : false;

const whenAborted = (signal: AbortSignal): Promise<never> =>
  new Promise((_, reject) => {
    signal.addEventListener("abort", () => reject(signal.reason), { once: true });
  });

async function visit(entryID: unknown, referer: string, signal: AbortSignal): Promise<unknown> {
  signal.throwIfAborted();
  const requestData = { params: { entryID, referer } };
  const request = SocketMessage.create({ module: "entry", method: "visit", requestData });
  const answer = failWhenOffline(socket.sendAndListen(request));
  return Promise.race([answer, whenAborted(signal)]);
}

/**
 * Returns the address of an app's page, or false if the server has none.
 *
 * @param entry an extension or the id of its entry on the server
 * @param referer the page to open in the app
 */
export async function getEntryVisitUrl(entry: Entry, referer = ""): Promise<string | false> {
  const entryID = typeof entry === "string" ? entry : entry.entryID || entry.name;
  const { signal } = session;
  const answer = latest.then(() => visit(entryID, referer, signal));
  latest = answer.catch(() => undefined);
  const address = await answer;
  return typeof address === "string" && address;
}

/** Rejects the waiting requests of an account that has logged out. */
export function cancelVisits(): void {
  session.abort(new CodedError(Codes.SOCKET_CLOSED, "The user has logged out."));
  session = new AbortController();
}
