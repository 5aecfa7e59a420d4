/**
 * Updates of this client: reads the version that the chat server offers, and starts download and
 * installation, which are done by the main process.
 */
import type { LayerCallback } from "@/components/display";
import config from "@/config";
import { executeCommand } from "@/core/commander";
import { type EventSubscriptionId, events } from "@/core/events";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { ClientUpdate, User } from "@/core/profile/user";
import platform from "@/platform";
import { briefForLog } from "@/utils/log-brief";
import { compareVersions, formatVersion } from "@/utils/version";

type Progress = "ready" | "downloading" | "downloaded" | "downloadFail";

export interface UpdaterStatus {
  /** The application's package name. */
  readonly name: string;
  /** Identifier of the account whose server offers the version. */
  readonly user: string;
  readonly status: Progress;
  /** From 0 to 1. */
  readonly progress: number;
  readonly currentVersion: string;
  /** False if the server's version is invalid. Missing if it offers none. */
  readonly newVersion?: string | false;
  readonly serverUrl: string;
  /** The user has skipped this version. */
  readonly skipped: boolean;
  /** The server's update strategy, or false if there is no newer version. */
  readonly needUpdate: string | false;
  /** The server refuses logins without the update. */
  readonly needUpdateForce: boolean;
  readonly needUpdateOptional: boolean;
  readonly updateInfo?: ClientUpdate;
  /** Key of the package for this system. Null if the client can't update itself. */
  readonly downloadFileID: string | null;
  readonly downloadUrl?: string;
  /** Text that describes the status. */
  readonly message: string;
  /** Folder of the unpacked version. */
  readonly downloadedPath?: string;
}

declare module "@/core/commander" {
  interface CommandMap {
    showUpdateGuideDialog: [callback?: LayerCallback];
  }
}

declare module "@/core/events" {
  interface EventMap {
    "updater.status.changed": [status: UpdaterStatus];
  }
}

const CHANGED = "updater.status.changed";
/** Smaller progress isn't reported. */
const PROGRESS_STEP = 0.01;
/** Progress at which unpacking begins. */
const UNPACKING = 0.9;

const LABELS = String.raw`[\da-z-]+(?:\.[\da-z-]+)*`;
const SEMANTIC_VERSION = new RegExp(String.raw`^\d+\.\d+\.\d+(?:-${LABELS})?(?:\+${LABELS})?$`);

let current: UpdaterStatus | undefined;
let isAvailable: boolean | undefined;

/** Updates require the key that packages are verified with. */
export function isUpdaterAvailable(): boolean {
  isAvailable ??=
    platform.has("autoUpdater.quitAndInstall") && platform.has("autoUpdater.downloadNewVersion");
  return isAvailable;
}

/** Returns a shallow copy. Empty before the first login. */
export const getUpdaterStatus = (): Partial<UpdaterStatus> => ({ ...current });

export const onUpdaterStatusChanged = (
  listener: (status: UpdaterStatus) => unknown,
): EventSubscriptionId => events.on(CHANGED, listener);

function readVersion(text: unknown): string | false | undefined {
  if (!text) return undefined;
  const version = formatVersion(String(text).toLowerCase().trim().replace(/^v/, "").trim());
  return SEMANTIC_VERSION.test(version) && version;
}

function getDownloadFileID(): string | null {
  if (!isUpdaterAvailable()) return null;
  const { os, arch } = platform.env;
  return `${os}${arch.includes("64") ? 64 : 32}`;
}

function describeOffer(needUpdate: string | false): string {
  if (!needUpdate) return lang.string("update.message.alreadyNew");
  const isHelpless = needUpdate === "force" && !isUpdaterAvailable();
  return lang.string(
    isHelpless ? "update.contactAdminToUpdate" : "update.message.newVersionAvailable",
  );
}

/**
 * Keeps the status of a running or finished download if the same version is offered after a
 * reconnection.
 */
function keepDownload(offered: UpdaterStatus): UpdaterStatus {
  const isSame = current?.user === offered.user && current.newVersion === offered.newVersion;
  const isUnderWay = current?.status === "downloading" || current?.status === "downloaded";
  if (!current || !isSame || !isUnderWay || !offered.needUpdate) return offered;
  const { status, progress, message, downloadedPath } = current;
  return { ...offered, status, progress, message, ...(downloadedPath && { downloadedPath }) };
}

/** Reads the offered version from the server information. Called at each login. */
export function checkClientUpdateInfo(user: User): UpdaterStatus {
  const { clientUpdate } = user;
  const { name, version: currentVersion } = config.pkg;
  const newVersion = readVersion(clientUpdate?.version);
  const isNewer = newVersion && compareVersions(currentVersion, newVersion) < 0;
  const needUpdate = isNewer ? clientUpdate?.strategy || "optional" : false;
  const downloadFileID = getDownloadFileID();
  const downloads = clientUpdate?.downloads ?? {};
  const hasPackage = downloadFileID !== null && Object.hasOwn(downloads, downloadFileID);
  const downloadUrl = hasPackage ? downloads[downloadFileID] : undefined;
  current = keepDownload({
    name,
    user: user.identify,
    status: "ready",
    progress: 0,
    currentVersion,
    ...(newVersion !== undefined && { newVersion }),
    serverUrl: user.serverUrl,
    skipped: Boolean(newVersion) && user.config.skippedVersion === newVersion,
    needUpdate,
    needUpdateForce: needUpdate === "force",
    needUpdateOptional: Boolean(needUpdate) && needUpdate !== "force",
    ...(clientUpdate && { updateInfo: clientUpdate }),
    downloadFileID,
    ...(downloadUrl && { downloadUrl }),
    message: describeOffer(needUpdate),
  });
  return current;
}

function changeStatus(changes: Partial<UpdaterStatus>): void {
  if (!current) return;
  current = { ...current, ...changes };
  events.emit(CHANGED, current);
  if (changes.status === "downloaded") {
    executeCommand("showUpdateGuideDialog").then((answer) => {
      if (answer instanceof Error) console.warn(answer);
    }, console.warn);
  }
}

const failDownload = (message: string): void =>
  changeStatus({ status: "downloadFail", progress: 1, message });

async function download(user: User, { name, newVersion, ...status }: UpdaterStatus): Promise<void> {
  /** Returns false if another account has logged in, whose server may offer another version. */
  const isOurs = (): boolean => current?.user === status.user && current.newVersion === newVersion;
  const gid = `${name}.${newVersion}.${status.downloadFileID}`;
  const storageName = `${gid}.zip`;
  const file = {
    gid,
    name: storageName,
    storageName,
    storageThumbnailName: storageName,
    storageType: "cache",
    remoteUrl: status.downloadUrl ?? null,
    cachePath: "",
    setCachePath(path: string) {
      file.cachePath = path;
    },
  };
  try {
    const downloadedPath = await platform.call(
      "autoUpdater.downloadNewVersion",
      user,
      file,
      (progress) => {
        if (!isOurs() || progress <= (current?.progress ?? 0) + PROGRESS_STEP) return;
        const key = progress >= UNPACKING ? "unziping" : "downloading";
        const message = lang.string(`update.message.${key}`);
        changeStatus({ status: "downloading", progress, message });
      },
    );
    if (!isOurs()) return;
    const message = lang.string("update.message.downloaded");
    changeStatus({ status: "downloaded", progress: 1, downloadedPath, message });
  } catch (error) {
    console.error("The new version could not be downloaded.", briefForLog(error));
    if (isOurs()) failDownload(lang.error(error));
  }
}

let running: Promise<void> | undefined;

/** Starts the download if there is one and it isn't running or finished yet. */
function startDownload(): void {
  const user = getCurrentUser();
  if (!isUpdaterAvailable() || !current || !user || current.user !== user.identify) return;
  const { needUpdate, status, downloadUrl } = current;
  if (!needUpdate || status === "downloading" || status === "downloaded") return;
  if (!downloadUrl) {
    failDownload(lang.string("update.message.downloadUrlNotAvailable"));
    return;
  }
  const message = lang.string("update.message.downloading");
  changeStatus({ status: "downloading", progress: 0.001, message });
  running = download(user, current);
}

/** Returns the current status. "updater.status.changed" reports the progress. */
export function downloadNewVersion(): UpdaterStatus | undefined {
  startDownload();
  return current;
}

/** Stops offering this version. Forced updates can't be skipped. */
export function skipNewVersion(user: User): boolean {
  if (!current?.needUpdateOptional || !current.newVersion) return false;
  user.config.skippedVersion = current.newVersion;
  return true;
}

/** Offers the version again at the next login. */
export function notifyMeNextTime(user: User): boolean {
  if (!current?.needUpdateOptional) return false;
  user.config.skippedVersion = undefined;
  return true;
}

/** Installs the new version and restarts. Downloads it first if necessary. */
export async function quitAndInstall(): Promise<void> {
  if (current?.status !== "downloaded") {
    startDownload();
    await running;
  }
  if (current?.status !== "downloaded") return;
  const { downloadFileID, downloadedPath, ...facts } = current;
  if (!downloadFileID || !downloadedPath) return;
  await platform.call("autoUpdater.quitAndInstall", { ...facts, downloadFileID, downloadedPath });
}
