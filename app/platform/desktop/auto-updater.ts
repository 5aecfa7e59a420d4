/** Downloads a new version and lets the quit sequence install it. */
import config from "@/config";
import { request } from "@/platform/common/http";
import { CodedError } from "@/utils/coded-error";
import { maskSecrets } from "@/utils/mask-secrets";
import { setStoreItem } from "@/utils/store";
import { env } from "./env";
import { type CacheOwner, removeFileFromCache, type TransferFile } from "./file-cache";
import { toFileName } from "./file-name";
import { fs } from "./fs";
import { createBatchText, createQuitTask, runByBatchFile } from "./quit-task";
import { isSignedBy } from "./updater-signature";
import { downloadFile } from "./user-transfer";

const { pathJoin } = localAPI;

/** Updater programs in the folder `bin`, by operating system. */
const PROGRAMS: Readonly<Record<string, string>> = {
  mac64: "updater.mac",
  linux64: "updater.linux64",
  linux32: "updater.linux32",
  win64: "updater.win64.exe",
  win32: "updater.win32.exe",
};

const INSTALL_DATA = "UPDATER_INSTALL_DATA";
/** The download's share of the total progress. */
const DOWNLOAD = 0.9;

const getProgramPath = (program: string): string => pathJoin(env.appPath, "bin", program);

const getPublicKey = (): string => config.system["updater.publicKey"] ?? "";

async function checkSignature(file: TransferFile, path: string): Promise<void> {
  const reply = await request(`${file.remoteUrl}.sig`, { cache: "no-cache" });
  const signature = await reply.arrayBuffer();
  const content = await localAPI.fsReadFilePromise(path);
  if (await isSignedBy(getPublicKey(), new Uint8Array(content), signature)) return;
  // Otherwise the next attempt would use the same file again.
  await removeFileFromCache(file);
  throw new CodedError("UPDATER_SIGNATURE_ERROR", "The update is not signed by its maker.");
}

/** Returns the folder with the unpacked version. The progress goes from 0 to 1. */
async function downloadNewVersion(
  user: CacheOwner,
  file: TransferFile,
  onProgress?: (progress: number) => void,
): Promise<string> {
  const { cachePath } = await downloadFile(user, file, {
    onProgress: (percent) => onProgress?.((percent * DOWNLOAD) / 100),
  });
  const path = cachePath ?? "";
  await checkSignature(file, path);
  onProgress?.(DOWNLOAD);
  const folder = pathJoin(env.tmpPath, toFileName(file.gid || crypto.randomUUID()));
  await fs.emptyDir(folder);
  onProgress?.(0.95);
  try {
    await localAPI.extractZip(path, { dir: folder });
  } catch (error) {
    throw CodedError.create(error, "UPDATER_UNZIP_ERROR");
  } finally {
    // Also when unpacking fails, so that the next attempt downloads the file again.
    await removeFileFromCache(file);
    onProgress?.(1);
  }
  return folder;
}

/** Copies the updater to a temporary folder, because the installation replaces its own folder. */
async function copyUpdater(downloadId: string): Promise<string> {
  const program = Object.hasOwn(PROGRAMS, downloadId) ? PROGRAMS[downloadId] : undefined;
  if (!program) throw new Error("Cannot find updater program.");
  const [source, target] = [getProgramPath(program), pathJoin(env.tmpPath, program)];
  const endings = env.isWindowsOS ? [".manifest", ""] : [""];
  for (const ending of endings) {
    await fs.remove(`${target}${ending}`);
    await fs.copy(`${source}${ending}`, `${target}${ending}`);
  }
  return target;
}

export interface UpdateStatus {
  readonly downloadFileID: string;
  /** The result of `downloadNewVersion`. */
  readonly downloadedPath: string;
  /** The application's package name. */
  readonly name: string;
}

/** Stored for analysing failed updates. The user record is left out, because it contains keys. */
function rememberInstallation({ user: _account, ...facts }: Record<string, unknown>): void {
  try {
    setStoreItem(INSTALL_DATA, maskSecrets(facts));
  } catch (error) {
    console.warn("The data of the update could not be saved.", error);
  }
}

/** Quits the application. */
async function quitAndInstall(status: UpdateStatus): Promise<void> {
  const { downloadFileID, downloadedPath, name } = status;
  const updater = await copyUpdater(downloadFileID);
  const { isOSX, isWindowsOS, rootPath: root } = env;
  const task = createQuitTask({
    updater,
    source: pathJoin(downloadedPath, isOSX ? `${name}.app` : name),
    root,
    run: isOSX ? root : pathJoin(root, isWindowsOS ? `${name}.exe` : name),
  });
  const batchFile = `${updater}.bat`;
  if (isWindowsOS) {
    await fs.outputFile(batchFile, await localAPI.iconv.encode(createBatchText(task), "gbk"));
  }
  const quitTask = isWindowsOS ? runByBatchFile(task, batchFile) : task;
  rememberInstallation({ ...status, updaterFile: updater, quitTask });
  await tavoAPI.quit(quitTask);
}

let hasProgram: boolean | undefined;

/** Updates need a public key to verify the package, and an updater for this system. */
function isAvailable(): boolean {
  const program = PROGRAMS[`${env.os}${env.arch.includes("64") ? 64 : 32}`];
  hasProgram ??= program !== undefined && fs.pathExistsSync(getProgramPath(program));
  return hasProgram && getPublicKey() !== "";
}

export const autoUpdater = {
  get downloadNewVersion() {
    return isAvailable() ? downloadNewVersion : undefined;
  },
  get quitAndInstall() {
    return isAvailable() ? quitAndInstall : undefined;
  },
};
