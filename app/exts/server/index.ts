/** The extensions that the company's server offers to the current user. */
import { asStop, events, type Stop } from "@/core/events";
import { thinReports } from "@/core/files/files-network";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { type SocketHandler, socket } from "@/core/server/app-socket";
import type { Extension } from "@/exts/base-extension";
import { getExt, triggerExtensionChange } from "@/exts/exts";
import { setExtensionDisabled } from "@/exts/manager";
import { startExtension } from "@/exts/start-extensions";
import { CodedError } from "@/utils/coded-error";
import { maskSecrets } from "@/utils/mask-secrets";
import { isSameValue } from "@/utils/same-value";
import { createListed, createLoaded, isServerEntry, type ServerEntry } from "./entries";
import { preparePackage } from "./package-files";
import { cancelVisits, getEntryVisitUrl, handleVisit } from "./visits";

export { getEntryVisitUrl };

/** In milliseconds. */
const REFRESH_INTERVAL = 5_400_000;

interface Offer {
  readonly entry: ServerEntry;
  /** The record that was made from the entry alone. */
  readonly listed: Extension;
  /** The record that is in use. While a new version is loaded, that is the earlier one. */
  current?: Extension | undefined;
  state: "waiting" | "loaded" | "failed";
}

declare module "@/core/events" {
  interface EventMap {
    /** The server's list has come, or is gone with its user. */
    "extension.serverList": [];
  }
}

declare module "@/core/server/server-methods" {
  interface ServerMethods {
    extensionGetList: () => void;
  }
}

/** By the server's name. The package can have another. */
const offers = new Map<string, Offer>();
/** The account that the offers belong to. */
let owner: string | undefined;
let refresh: ReturnType<typeof setTimeout> | undefined;
let isLoading = false;
/** Ends the running download. */
let transfer = new AbortController();
let hasList = false;

/** Whether it is known which extensions the server provides to the user. */
export const hasServerList = (): boolean => hasList;

function setListed(isListed: boolean): void {
  if (isListed === hasList) return;
  hasList = isListed;
  events.emit("extension.serverList");
}

const isRegistered = (extension: Extension): boolean => getExt(extension.name) === extension;

/** Starts an extension again that one of the server had replaced. */
function restoreReplaced(name: string): void {
  const replaced = getExt(name);
  if (replaced && getCurrentUser()?.isVerified) void startExtension(replaced);
}

function withdraw({ current, listed }: Offer): void {
  const extension = current ?? listed;
  extension.detach();
  if (!isRegistered(extension)) return;
  triggerExtensionChange(extension, "remove");
  restoreReplaced(extension.name);
}

/** Puts the record of a loaded package in the place of the earlier ones. */
async function replace(offer: Offer, extension: Extension): Promise<void> {
  const { listed, current = listed } = offer;
  offer.current = extension;
  // Code can only remove its commands and menus while its own record is in the registry.
  current.detach();
  if (current.name !== extension.name && isRegistered(current)) {
    triggerExtensionChange(current, "remove");
  }
  getExt(extension.name)?.detach();
  triggerExtensionChange(extension, "add");
  await startExtension(extension);
}

function getChoice({ name, optional }: Extension): boolean | undefined {
  const choice = getCurrentUser()?.config.extsState[name];
  return optional && typeof choice === "boolean" ? choice : undefined;
}

function applyChoice(extension: Extension): void {
  extension.data.disabled = getChoice(extension) ?? extension.data.disabled === true;
}

function reportProgress({ listed }: Offer, progress: number): void {
  listed.downloadProgress = progress;
  if (isRegistered(listed)) triggerExtensionChange(listed);
}

async function loadPackage(offer: Offer, signal: AbortSignal): Promise<void> {
  const { entry, listed, current } = offer;
  const { download = "", md5 = "", remoteCachePath: archive = "", localPath: folder = "" } = listed;
  const manifest = await preparePackage(
    { download, md5, archive, folder },
    {
      onProgress: thinReports((percent) => reportProgress(offer, percent / 100)),
      signal,
    },
  );
  if (offers.get(entry.name) !== offer) return;
  if (manifest.name !== entry.name) {
    console.warn(`The package name(${manifest.name}) is not match the server name(${entry.name})`);
  }
  listed.setLoadRemoteResult(true);
  // Code that can't be stopped goes on until the next start.
  if (current?.isModuleLoaded && !current.hot) return;
  const extension = createLoaded(manifest, listed);
  applyChoice(extension);
  await replace(offer, extension);
}

function reportFailure({ entry, listed, current }: Offer, error: unknown): void {
  const download = maskSecrets(listed.download ?? "");
  console.error(`Download extension "${entry.name}" with error:`, error);
  const message = `${lang.error(CodedError.create(error))} (${download})`;
  listed.setLoadRemoteResult(false, message);
  current?.addError("download", message, true);
  if (isRegistered(listed)) triggerExtensionChange(listed);
}

/** Loads the waiting packages, one after the other. */
async function loadWaiting(): Promise<void> {
  if (isLoading) return;
  isLoading = true;
  for (;;) {
    const offer = [...offers.values()].find(({ state }) => state === "waiting");
    if (!offer) break;
    transfer = new AbortController();
    const { signal } = transfer;
    try {
      await loadPackage(offer, signal);
      offer.state = "loaded";
    } catch (error) {
      if (signal.aborted) continue;
      offer.state = "failed";
      // After a logout, the download doesn't matter any more.
      if (offers.get(offer.entry.name) === offer) reportFailure(offer, error);
    }
  }
  isLoading = false;
}

/** Adds an extension, or a new version. What hasn't changed runs on. */
function offer(entry: ServerEntry, user: User): void {
  const known = offers.get(entry.name);
  if (known && known.state !== "failed" && isSameValue(known.entry, entry)) return;
  const listed = createListed(entry, user);
  if (!listed) return;
  applyChoice(listed);
  const next: Offer = { entry, listed, current: known?.current, state: "waiting" };
  offers.set(entry.name, next);
  if (listed.isRemoteLoaded) {
    next.state = "loaded";
    void replace(next, listed);
    return;
  }
  const registered = getExt(listed.name);
  // Another extension of that name works until the download is complete.
  const isFree = !registered || registered === known?.listed;
  if (isFree && !next.current) triggerExtensionChange(listed, "add");
}

const takeList: SocketHandler<void> = ({ data, isSuccess }) => {
  const user = getCurrentUser();
  if (!user || user.identify !== owner) return;
  if (!isSuccess) {
    // Older servers offer none.
    setListed(true);
    return;
  }
  const entries = new Map(
    (Array.isArray(data) ? data.filter(isServerEntry) : []).map((entry) => [entry.name, entry]),
  );
  for (const [name, known] of offers) {
    if (entries.has(name)) continue;
    offers.delete(name);
    withdraw(known);
  }
  for (const entry of entries.values()) offer(entry, user);
  setListed(true);
  void loadWaiting();
};

/** Removes all extensions of the server, after a logout. */
export function detachServerExtensions(): void {
  clearTimeout(refresh);
  transfer.abort();
  owner = undefined;
  setListed(false);
  cancelVisits();
  const gone = [...offers.values()];
  offers.clear();
  for (const known of gone) withdraw(known);
}

/** Asks the server for its list, now and then again and again. */
export function fetchServerExtensions(): void {
  clearTimeout(refresh);
  const user = getCurrentUser();
  if (!user?.isOnline) return;
  if (owner !== undefined && owner !== user.identify) detachServerExtensions();
  owner = user.identify;
  // It may have been waiting for data since the line was lost, and begins again.
  transfer.abort();
  socket.send("extensionGetList").catch(console.warn);
  refresh = setTimeout(fetchServerExtensions, REFRESH_INTERVAL);
}

/** Applies what the user has chosen on another device; true means disabled. */
export function applyExtensionStates(): void {
  for (const extension of [...offers.values()].flatMap(({ current }) => current ?? [])) {
    const disabled = extension.data.disabled === true;
    const choice = getChoice(extension) ?? disabled;
    if (choice !== disabled) setExtensionDisabled(extension, choice);
  }
}

export const startServerExtensions = (): Stop =>
  asStop(
    socket.setHandlers({ extensionGetList: takeList, "entry/visit": handleVisit }),
    detachServerExtensions,
  );

export default {
  fetchServerExtensions,
  detachServerExtensions,
  getEntryVisitUrl,
};
