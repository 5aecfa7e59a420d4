import { once } from "node:events";
import { createServer, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { bridge, files } from "@/platform/testing/bridge";
import { setDebugLogLevel } from "@/utils/debug";
import type { TransferFile } from "./file-cache";
import { removeFileFromCache } from "./file-cache";
import { net } from "./net";
import { removeOldDrafts } from "./whole-file";

const target = "/home/user/Desktop/plan.txt";
const user = { identify: "mia@chat.example.com__11443" };
const cacheFolder = `/home/user/userData/users/${user.identify}/images`;

const endings: Record<string, (response: ServerResponse) => void> = {
  "/whole": (response) => response.end("new"),
  "/empty": (response) => response.end(),
  "/compressed": (response) => {
    response.writeHead(200, { "Content-Encoding": "gzip" });
    response.end(gzipSync("new new new new new new new new new"));
  },
  "/missing": (response) => response.writeHead(404, "Gone").end("no such file"),
  "/cut": (response) => {
    response.writeHead(200, { "Content-Length": 100 });
    response.write("half", () => response.destroy());
  },
  "/cut-in-parts": (response) => {
    response.writeHead(200, { "Transfer-Encoding": "chunked" });
    response.write("half", () => response.destroy());
  },
};

let server: Server;
let root: string;
let requests: string[];

beforeAll(async () => {
  setDebugLogLevel(0);
  server = createServer((request, response) => {
    const path = request.url ?? "";
    requests.push(path);
    endings[path]?.(response);
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  root = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

const write = (path: string, text: string): void => {
  for (
    let folder = localAPI.pathDirname(path);
    folder !== "/";
    folder = localAPI.pathDirname(folder)
  )
    files.set(folder, null);
  files.set(path, new TextEncoder().encode(text));
};

/** Contents of all files by path. */
const readAll = (): Record<string, string> =>
  Object.fromEntries(
    [...files].flatMap(([path, content]) =>
      content ? [[path, new TextDecoder().decode(content)]] : [],
    ),
  );

beforeEach(() => {
  files.clear();
  files.set("/", null);
  requests = [];
});

const { fsWriteFilePromise, fsMkdirPromise } = bridge.localAPI as unknown as typeof localAPI;
afterEach(() => {
  Object.assign(bridge.localAPI, { fsWriteFilePromise, fsMkdirPromise });
});

test.each([
  ["a whole file", "/whole", "new"],
  ["an empty file replaces an older one", "/empty", ""],
  [
    "a compressed response, which is longer than its announced size",
    "/compressed",
    "new ".repeat(9).trim(),
  ],
])("a download is saved: %s", async (_, path, content) => {
  write(target, "old");
  expect(await net.downloadFileWithRequest(`${root}${path}`, target)).toBe(target);
  expect(readAll()).toEqual({ [target]: content });
});

test.each([
  ["the server doesn't have the file", "/missing", { code: "HTTP_STATUS_ERROR" }],
  ["the connection is lost during the download", "/cut", { code: "HTTP_REQUEST_FAIL" }],
  [
    "the connection is lost during a download of unknown size",
    "/cut-in-parts",
    { code: "HTTP_REQUEST_FAIL" },
  ],
  ["the disk is full", "/whole", { code: "ENOSPC" }],
])("a failed download keeps the existing file: %s", async (_, path, failure) => {
  write(target, "old");
  if (failure.code === "ENOSPC") {
    const fail = async (draft: string) => {
      write(draft, "n");
      throw Object.assign(new Error("no space left"), failure);
    };
    Object.assign(bridge.localAPI, { fsWriteFilePromise: fail });
  }
  await expect(net.downloadFileWithRequest(`${root}${path}`, target)).rejects.toMatchObject(
    failure,
  );
  expect(readAll()).toEqual({ [target]: "old" });
});

test("a file can be saved in the root folder of a drive, which programs can't create", async () => {
  Object.assign(bridge.localAPI, { fsMkdirPromise: () => Promise.reject(new Error("EPERM")) });
  await net.downloadFileWithRequest(`${root}/whole`, "/plan.txt");
  expect(readAll()).toEqual({ "/plan.txt": "new" });
});

test("the progress is reported up to 100 if the size is known", async () => {
  const onProgress = vi.fn();
  await net.downloadFileWithRequest(`${root}/compressed`, target, { onProgress });
  expect(onProgress).not.toHaveBeenCalled();
  await net.downloadFileWithRequest(`${root}/whole`, target, { onProgress });
  expect(onProgress).toHaveBeenLastCalledWith(100, 3, 3);
});

const makeFile = (members: Partial<TransferFile> = {}) => {
  const file = {
    gid: "g1",
    name: "a.png",
    storageName: "g1.png",
    storageThumbnailName: "g1_thumb.png",
    remoteUrl: `${root}/whole`,
    ...members,
    cachePath: members.cachePath ?? "",
    setCachePath(path: string) {
      file.cachePath = path;
    },
  };
  return file;
};

test("a file is only downloaded once; saving it elsewhere copies it", async () => {
  const file = await net.downloadFile(user, makeFile());
  expect(file.cachePath).toBe(`${cacheFolder}/g1.png`);
  await net.downloadFile(user, makeFile({ userSavePath: target }));
  expect(requests).toEqual(["/whole"]);
  expect(readAll()).toEqual({ [`${cacheFolder}/g1.png`]: "new", [target]: "new" });
});

test("after changing a saved file, the user can still get the original one", async () => {
  write(target, "changed since");
  const other = "/home/user/Desktop/original.txt";
  await net.downloadFile(user, makeFile({ cachePath: target, userSavePath: other }));
  expect(readAll()).toEqual({ [target]: "changed since", [other]: "new" });
});

test("files with the same gid on different servers are separate", async () => {
  await net.downloadFile(user, makeFile({ gid: "file-7", userSavePath: target }));
  const other = { identify: "mia@chat.example.org__11443" };
  expect(await net.checkFileCache(makeFile({ gid: "file-7" }), other)).toBe(false);
  expect(await net.checkFileCache(makeFile({ gid: "file-7" }), user)).toBe(target);
});

test("if a file is missing at its stored path, the cache is used", async () => {
  write(`${cacheFolder}/g2.png`, "here");
  const file = makeFile({ gid: "g2", storageName: "g2.png", cachePath: "/gone.png" });
  expect(await net.checkFileCache(file, user)).toBe(`${cacheFolder}/g2.png`);
  expect(file.cachePath).toBe(`${cacheFolder}/g2.png`);
  expect(await net.checkFileCache({ ...file, path: "/own.png" }, user)).toBe(false);
});

test("files from different senders with the same gid don't replace each other", async () => {
  const first = await net.downloadFile(user, makeFile({ id: 7 }));
  const second = await net.downloadFile(user, makeFile({ id: 8 }));
  expect([first.cachePath, second.cachePath]).toEqual([
    `${cacheFolder}/7_g1.png`,
    `${cacheFolder}/8_g1.png`,
  ]);
  expect(requests).toEqual(["/whole", "/whole"]);
});

test.each([
  ["taken over", "of the right size", 4, {}, "here"],
  ["fetched anew", "of another size", 5, {}, "new"],
  ["fetched anew", "whose size is unknown", 4, { storageThumbnailName: "g1_thumb.png" }, "new"],
])("an old copy is %s: %s", async (_, __, size, names, expected) => {
  write(`${cacheFolder}/g1.png`, "here");
  write(`${cacheFolder}/g1_thumb.png`, "here");
  const file = makeFile({
    ...{ id: 7, size, storageThumbnailName: "g1.png", thumbnailRemoteUrl: `${root}/whole` },
    ...names,
  });
  await net.downloadFile(user, file, { isThumbnail: true });
  expect(readAll()[file.cachePath]).toBe(expected);
  expect(file.cachePath).toMatch(/\/7_g1(?:_thumb)?\.png$/);
});

test("a file name chosen by a sender can't lead out of the account's folder", async () => {
  const storageName = "../../.config/autostart/x.desktop";
  const file = await net.downloadFile(user, makeFile({ gid: "../x", storageName }));
  expect(file.cachePath.startsWith(`${cacheFolder}/`)).toBe(true);
  expect(Object.keys(readAll())).toEqual([file.cachePath]);
});

test("a file whose name looks like a package is renamed, and the new path is stored", async () => {
  const file = await net.downloadFile(user, makeFile({ gid: "g3", storageName: "g3.ASAR" }));
  expect(file.cachePath).toBe(`${cacheFolder}/g3._ASAR`);
  expect(await net.checkFileCache(makeFile({ gid: "g3", storageName: "g3.ASAR" }), user)).toBe(
    file.cachePath,
  );
});

test("removing a file deletes its copy in the cache, but not one saved by the user", async () => {
  const cached = await net.downloadFile(user, makeFile({ gid: "g4", storageName: "g4.png" }));
  const saved = await net.downloadFile(user, makeFile({ gid: "g5", userSavePath: target }));
  await removeFileFromCache(cached);
  await removeFileFromCache(saved);
  expect(Object.keys(readAll())).toEqual([target]);
});

test("incomplete files of a killed program are deleted after a day", async () => {
  const folder = "/home/user/userData/downloads";
  const [old, young] = [Date.now() - 25 * 3_600_000, Date.now() - 3_600_000];
  write(`${folder}/.${old}-a.part`, "half");
  write(`${folder}/.${young}-b.part`, "half");
  await removeOldDrafts();
  expect(Object.keys(readAll())).toEqual([`${folder}/.${young}-b.part`]);
});
