/** Downloads packages into the account's folder. */
import { md5 as digest } from "@noble/hashes/legacy.js";
import { bytesToHex } from "@noble/hashes/utils.js";
import { replaceFolder, withTemporaryFolder } from "@/exts/manager/package-folder";
import platform from "@/platform";
import type { DownloadOptions } from "@/platform/desktop/download";
import { CodedError } from "@/utils/coded-error";
import { delay } from "@/utils/delay";
import { isRecord } from "@/utils/is-record";

const { fs, net } = platform.modules;
const { pathJoin } = localAPI;

/** The window responds in between. In bytes. */
const SLICE = 4_000_000;

/** Says which package a folder contains. */
const MARKER = "md5.json";

export interface PackageSource {
  readonly download: string;
  /** Digest of the archive. Without it, the package is refused. */
  readonly md5: string;
  readonly archive: string;
  readonly folder: string;
}

async function isUnpacked({ folder, md5 }: PackageSource): Promise<boolean> {
  const marker = await fs.readJson(pathJoin(folder, MARKER));
  return md5 !== "" && isRecord(marker) && marker.md5 === md5;
}

async function checkDigest({ archive, md5 }: PackageSource): Promise<void> {
  const content = new Uint8Array(await localAPI.fsReadFilePromise(archive));
  const hash = digest.create();
  for (let start = 0; start < content.length; start += SLICE) {
    hash.update(content.subarray(start, start + SLICE));
    await delay(0);
  }
  if (bytesToHex(hash.digest()) === md5.toLowerCase()) return;
  throw new CodedError("EXT_DIGEST_WRONG", "The archive doesn't fit the digest of the server.");
}

/** The new files replace the old ones together, so a failure leaves a package that works. */
async function unpack({ archive, folder, md5, download }: PackageSource): Promise<void> {
  await withTemporaryFolder(async (temporary) => {
    const target = pathJoin(temporary, "package");
    try {
      await localAPI.extractZip(archive, { dir: target });
    } catch (error) {
      throw CodedError.create(error, "EXT_UNZIP_ERROR");
    }
    const marker = { md5, download, downloadTime: Date.now() };
    await fs.outputJson(pathJoin(target, MARKER), marker);
    await replaceFolder(target, folder, async () => undefined);
  });
}

async function downloadPackage(source: PackageSource, options: DownloadOptions): Promise<void> {
  const { archive, download } = source;
  try {
    // The server can offer a new version under the same address.
    await net.downloadFileWithRequest(download, archive, { ...options, disableCache: true });
    await checkDigest(source);
    await unpack(source);
  } finally {
    await fs.remove(archive).catch(console.warn);
  }
}

/** Returns the manifest of a package. Only downloads it if another version is on the disk. */
export async function preparePackage(
  source: PackageSource,
  options: DownloadOptions,
): Promise<Record<string, unknown>> {
  if (!(await isUnpacked(source))) await downloadPackage(source, options);
  const manifest = await fs.readJson(pathJoin(source.folder, "package.json"));
  if (isRecord(manifest) && typeof manifest.name === "string") return manifest;
  throw new CodedError("EXT_PACKAGE_INVALID", `There is no valid manifest in ${source.folder}.`);
}
