/**
 * Local services for pages. Paths, buffers and the cipher are computed in the page; files,
 * processes and the network are handled by the main process.
 */
import type { PingOptions, PingResult, ReadOptions } from "@/constants/channel-data";
import { bufferFrom, joinBuffers } from "./bytes";
import { asks, asksNow } from "./channels";
import { decrypt, encrypt } from "./cipher";
import { facts } from "./facts";
import { createPaths } from "./paths";
import { exec, spawn } from "./processes";
import { unescapeQuery } from "./unescape-query";

/**
 * `facts` is fetched synchronously when its module loads, so the path functions can be built here
 * and need no further call to the main process. A relative path resolves against the working
 * folder reported at that time.
 */
const paths = createPaths({
  isWindows: facts.platform === "win32",
  workingFolder: facts.workingFolder,
});

/**
 * Options that name an encoding select the overloads that return text.
 */
type TextOptions = string | { encoding: string; flag?: string };
/**
 * With no options, null or no encoding, the overloads return bytes.
 */
type BytesOptions = null | { encoding?: null; flag?: string };

/**
 * Blocks the page until the main process has answered, whereas `read` returns a promise. Both
 * throw or reject with the error rebuilt from the reply.
 */
const readNow = asksNow("local:readFileSync");
const read = asks("local:readFile");

/**
 * The overloads only tie the result type to the options. At run time the options are forwarded
 * unchanged.
 */
function fsReadFileSync(path: string, options: TextOptions): string;
function fsReadFileSync(path: string, options?: BytesOptions): Uint8Array;
function fsReadFileSync(path: string, options?: ReadOptions): string | Uint8Array {
  return readNow(path, options);
}

function fsReadFilePromise(path: string, options: TextOptions): Promise<string>;
function fsReadFilePromise(path: string, options?: BytesOptions): Promise<Uint8Array>;
function fsReadFilePromise(path: string, options?: ReadOptions): Promise<string | Uint8Array> {
  return read(path, options);
}

/**
 * Created once and shared by the functions that `loadPingProbe` returns. Loading a probe sends
 * nothing; a message goes out when the probe is called with a host.
 */
const ping = asks("local:ping");

/**
 * Members made with `asksNow` block the page and return directly, those made with `asks` return a
 * promise. `toBorder` wraps the functions, also in nested objects such as `iconv`, while plain
 * values such as `processArch` are passed on as they are when the page loads.
 */
export const localAPI = {
  pathBasename: paths.basename,
  pathDirname: paths.dirname,
  pathExtname: paths.extname,
  pathIsAbsolute: paths.isAbsolute,
  pathJoin: paths.join,
  pathResolve: paths.resolve,

  /** Seconds since the system started. */
  osUptime: asksNow("local:uptime"),
  osNetworkInterfaces: asksNow("local:networkInterfaces"),
  // A function, although the value is fixed, so callers must call it, unlike `processArch`.
  osPlatform: () => facts.platform,
  processVersions: facts.versions,
  processArch: facts.arch,
  processEnv: facts.environment,
  processArgv: facts.commandLine,
  env: { BUILD_MODE: "debug", LOG: 3 },
  querystringUnescape: unescapeQuery,

  spawn,
  exec,
  dnsGetServers: asksNow("local:dnsServers"),
  dnsLookupPromise: asks("local:dnsLookup"),
  findCertificateProblem: asks("local:findCertificateProblem"),
  findConnectionProblem: asks("local:findConnectionProblem"),

  fsAccessSync: asksNow("local:accessSync"),
  fsAccessPromise: asks("local:access"),
  fsMkdirSync: asksNow("local:mkdirSync"),
  fsMkdirPromise: asks("local:mkdir"),
  fsReadFileSync,
  fsReadFilePromise,
  fsWriteFileSync: asksNow("local:writeFileSync"),
  fsWriteFilePromise: asks("local:writeFile"),
  fsRmSync: asksNow("local:rmSync"),
  fsRmPromise: asks("local:rm"),
  fsReaddirSync: asksNow("local:readdirSync"),
  fsReaddirPromise: asks("local:readdir"),
  fsCopyFileSync: asksNow("local:copyFileSync"),
  fsCopyFilePromise: asks("local:copyFile"),
  fsRenameSync: asksNow("local:renameSync"),
  fsRenamePromise: asks("local:rename"),
  fsExistsSync: asksNow("local:existsSync"),
  fsIsDirectory: asksNow("local:isDirectorySync"),
  fsIsDirectoryPromise: asks("local:isDirectory"),
  fsFileSizePromise: asks("local:fileSize"),

  BufferFrom: bufferFrom,
  BufferConcat: joinBuffers,
  encrypt,
  decrypt,

  /** Returns a function that pings a host. */
  loadPingProbe:
    async () =>
    (host: string, options?: PingOptions): Promise<PingResult> =>
      ping(host, options),
  extractZip: asks("local:extractZip"),
  iconv: { encode: asks("local:encodeText") },
};
