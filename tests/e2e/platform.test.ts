/** Platform services that need a network, a disk and the main process. */
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { once } from "node:events";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { createServer as createSecureServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { makeZip } from "@dev-server/files/zip";
import { makeCertificate } from "@dev-server/testing/tls";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";

const maker = generateKeyPairSync("ed25519");
const stranger = generateKeyPairSync("ed25519");
const archive = makeZip([{ name: "program", content: "new" }]);
const signBy = ({ privateKey }: typeof maker): Buffer =>
  sign(null, createHash("sha256").update(archive).digest(), privateKey);

const body = Buffer.alloc(3_000_000, "0123456789");
let isBroken = true;
let received: { headers: IncomingMessage["headers"]; text: string } | undefined;

type Answer = (response: ServerResponse, request: IncomingMessage) => void;

const answers: Record<string, Answer> = {
  "/file": (response) => {
    response.writeHead(200, { "Content-Length": body.length });
    if (isBroken) response.write(body.subarray(0, 1_000_000), () => response.destroy());
    else response.end(body);
  },
  "/endless": (response) => {
    response.writeHead(200, { "Content-Length": 1_000_000_000 });
    response.write(body);
  },
  "/fileUpload": (response, { headers }) => {
    response.writeHead(200).end(JSON.stringify({ result: "success", data: { id: 7 } }));
    if (received) received = { ...received, headers };
  },
  "/silent": () => {},
  // For the browser, another host name is another origin.
  "/moved": (response, { headers: { host = "" } }) => {
    const target = `http://${host.replace("127.0.0.1", "localhost")}/arrived`;
    response.writeHead(302, { Location: target }).end();
  },
  "/arrived": (response) => response.end("arrived"),
  "/good.zip": (response) => response.end(archive),
  "/good.zip.sig": (response) => response.end(signBy(maker)),
  "/forged.zip": (response) => response.end(archive),
  "/forged.zip.sig": (response) => response.end(signBy(stranger)),
};

async function listen(server: Server): Promise<number> {
  await once(server.listen(0, "127.0.0.1"), "listening");
  return (server.address() as AddressInfo).port;
}

const server = createServer((request, response) => {
  // Like chat servers, this one doesn't answer preflight requests.
  const answer = request.method === "OPTIONS" ? undefined : answers[request.url ?? ""];
  if (!answer) {
    response.writeHead(405).end();
    return;
  }
  const parts: Buffer[] = [];
  request.on("data", (part) => parts.push(part));
  request.on("end", () => {
    received = { headers: request.headers, text: Buffer.concat(parts).toString("latin1") };
    answer(response, request);
  });
});

const programs = mkdtempSync(join(tmpdir(), "tavrix-programs-"));
let root: string;
let application: Application;
let page: Page;

beforeAll(async () => {
  root = `http://127.0.0.1:${await listen(server)}`;
  const publicKey = maker.publicKey.export({ type: "spki", format: "pem" });
  // Replaces the program that asks for an administrator's password.
  writeFileSync(join(programs, "pkexec"), '#!/bin/sh\nexec "$@"\n', { mode: 0o755 });
  application = await startApplication({
    config: { system: { "updater.publicKey": publicKey } },
    env: { PATH: `${programs}:${process.env.PATH}` },
  });
  page = await application.page();
  await page.waitForFunction(() => "$platform" in window);
});
afterAll(async () => {
  await application?.stop();
  rmSync(programs, { recursive: true });
  server.closeAllConnections();
  server.close();
});

interface FileFacts {
  gid: string;
  remoteUrl?: string;
  userSavePath?: string;
  text?: string;
}

/** Runs a transfer in the page. Returns the file's path, or the error code. */
const transfer = (direction: "download" | "upload" | "update", facts: FileFacts, uploadUrl = "") =>
  page.evaluate(
    async ({ direction, facts, uploadUrl }) => {
      const { net, autoUpdater } = $platform.modules;
      const { gid, text } = facts;
      const file = {
        ...facts,
        name: `${gid}.txt`,
        cgid: "chat",
        originFile: text ? new Blob([text]) : null,
        storageType: "media",
        storageName: `${gid}.txt`,
        storageThumbnailName: "",
        cachePath: "",
        setCachePath(path: string) {
          file.cachePath = path;
        },
      };
      const user = { identify: "mia@here", id: 3, serverName: "x", token: "key", uploadUrl };
      try {
        if (direction === "update") return await autoUpdater.downloadNewVersion?.(user, file);
        if (direction === "download") await net.downloadFile(user, file);
        else await net.uploadFile(user, file, { copyCache: true });
        return file.cachePath;
      } catch (error) {
        return Reflect.get(Object(error), "code");
      }
    },
    { direction, facts, uploadUrl },
  );

test("a language file is loaded, and the main process is notified of the change", async () => {
  const texts = await page.evaluate(async () => {
    const table = await $platform.call("language.loadLangData", "en");
    return [
      Reflect.get(Object(table), "common.copy"),
      await $platform.call("language.loadLangData", "xx"),
    ];
  });
  expect(texts).toEqual(["Copy", null]);
});

test("what pages store is soon on the disk, because the desktop session can end at any time", async () => {
  const engine = join(application.folder, "home", ".config", "tavrix", "engine");
  const storage = join(engine, "Default", "Local Storage", "leveldb");
  const isWritten = (text: string): boolean =>
    readdirSync(storage).some((name) => readFileSync(join(storage, name)).includes(text));
  const store = async (text: string): Promise<void> => {
    await page.evaluate((value) => localStorage.setItem("choice", value), text);
    await waitFor("the choice on the disk", () => isWritten(text.slice(0, 20)));
  };
  // By default, Chromium waits for minutes after such a large change.
  await store("the first choice".padEnd(1_000_000));
  await store("the second choice");
});

test("an interrupted download leaves no file, and can be repeated", async () => {
  const folder = join(application.folder, "chosen");
  const userSavePath = join(folder, "计划 #1.txt");
  const facts = { gid: "g1", remoteUrl: `${root}/file`, userSavePath };
  expect(await transfer("download", facts)).toBe("HTTP_REQUEST_FAIL");
  expect(readdirSync(folder)).toEqual([]);
  isBroken = false;
  expect(await transfer("download", facts)).toBe(userSavePath);
  expect(readFileSync(userSavePath).equals(body)).toBe(true);
});

test("a download whose page was closed leaves no complete file", async () => {
  const folder = join(application.folder, "left");
  const userSavePath = join(folder, "film.mp4");
  transfer("download", { gid: "g2", remoteUrl: `${root}/endless`, userSavePath }).catch(() => {});
  await waitFor("the folder", () => existsSync(folder));
  await page.reload();
  await page.waitForFunction(() => "$platform" in window);
  await waitFor("the draft to go", () => readdirSync(folder).length === 0);
});

test("an upload works with servers that only support native clients, and the file stays in the cache", async () => {
  const path = await transfer("upload", { gid: "g3", text: "你好" }, `${root}/fileUpload`);
  expect(path).toMatch(/users\/mia@here\/medias\/7_g3\.txt$/);
  expect(readFileSync(path, "utf8")).toBe("你好");
  expect(received?.headers).toMatchObject({
    authorization: "key",
    servername: "x",
    "x-filename": "g3.txt",
  });
  expect(received?.text).toMatch(/name="userID"\r\n\r\n3\r\n[\s\S]*name="gid"\r\n\r\nchat\r\n/);
});

test("a redirect to another server is followed", async () => {
  const read = (url: string) => $platform.call("net.getText", url).catch((error) => error.code);
  expect(await page.evaluate(read, `${root}/moved`)).toBe("arrived");
});

test("a cancelled upload is reported as cancelled", async () => {
  const upload = transfer("upload", { gid: "g4", text: "…" }, `${root}/silent`);
  await waitFor("the upload to be stopped", () =>
    page.evaluate(() => $platform.call("net.abortUploadFile", "g4")),
  );
  expect(await upload).toBe("HTTP_ABORT");
});

test("an untrusted certificate is refused and reported as the reason", async () => {
  const { key, cert } = await makeCertificate();
  const secure = createSecureServer({ key, cert }, (_, response) => response.end("secret"));
  const address = `https://127.0.0.1:${await listen(secure)}/`;
  const code = await page.evaluate(
    (url) => $platform.call("net.getText", url).catch((error) => error.code),
    address,
  );
  secure.closeAllConnections();
  secure.close();
  expect(code).toBe("HTTP_CERTIFICATE");
});

test("missing programs and unreachable hosts are reported", async () => {
  const codes = await page.evaluate(() =>
    Promise.all(
      (["dnsLookup", "ping", "traceroute"] as const).map((tool) =>
        $platform.modules.netTools[tool]("nowhere.invalid").catch((error) => error.code),
      ),
    ),
  );
  expect(codes).toEqual(["NET_LOOKUP_FAIL", "NET_PING_FAIL", "NET_TRACEROUTE_ERROR"]);
});

test("only a signed update is unpacked, and its paths are passed to the installer without changes", async () => {
  const installation = join(application.folder, "installation");
  const bin = join(installation, "bin");
  const told = join(application.folder, "told");
  expect(await page.evaluate(() => $platform.has("autoUpdater.downloadNewVersion"))).toBe(false);
  // `bin` is a link to a folder that all test installations share.
  rmSync(bin, { recursive: true });
  mkdirSync(bin);
  const updater = join(bin, "updater.linux64");
  writeFileSync(updater, `#!/bin/sh\nprintf '%s\\n' "$@" > '${told}'\n`);
  chmodSync(updater, 0o755);
  await page.reload();
  await page.waitForFunction(() => $platform?.has("autoUpdater.quitAndInstall"));

  const gid = 'a "b" $HOME `id`';
  const temporary = await page.evaluate(() => $platform.env.tmpPath);
  expect(await transfer("update", { gid, remoteUrl: `${root}/forged.zip` })).toBe(
    "UPDATER_SIGNATURE_ERROR",
  );
  expect(existsSync(temporary)).toBe(false);
  const folder = await transfer("update", { gid, remoteUrl: `${root}/good.zip` });
  expect(folder).toBe(join(temporary, gid));
  expect(readFileSync(join(folder, "program"), "utf8")).toBe("new");

  const status = { downloadFileID: "linux64", downloadedPath: folder, name: "the 'program'" };
  await page
    .evaluate((facts) => $platform.modules.autoUpdater.quitAndInstall?.(facts), status)
    .catch(() => {});
  await application.ended();
  // The installer works on after the application has ended.
  const readTold = () => (existsSync(told) ? readFileSync(told, "utf8").trim().split("\n") : []);
  await expect
    .poll(readTold)
    .toEqual([`-src=${join(folder, status.name)}`, `-app=${installation}`]);
});
