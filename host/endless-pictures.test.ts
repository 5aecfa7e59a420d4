import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { createGif } from "@tests/gif";
import { afterAll, beforeAll, expect, test } from "vitest";
import { mayBlockPage } from "./endless-pictures";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
} from "./testing/application";

const picture = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC",
  "base64",
);
const HEADER_LENGTH = 33;
const animation = Buffer.from(createGif(9, 20_000).replace(/.*,/, ""), "base64");
/** A PNG chunk with a comment of 1 MB. */
const comment = Buffer.alloc(1_000_012);
comment.writeUInt32BE(1_000_000);
comment.write("tEXt", 4);

const answers: Record<string, RequestListener> = {
  "/announced": (_, response) => response.setHeader("Content-Length", picture.length).end(picture),
  "/chunked": (_, response) => {
    response.write(picture.subarray(0, HEADER_LENGTH));
    response.end(picture.subarray(HEADER_LENGTH));
  },
  "/animated": (_, response) =>
    response.setHeader("Content-Length", animation.length).end(animation),
  "/moved": (_, response) => response.writeHead(302, { Location: "/chunked" }).end(),
  "/endless": (_, response) => {
    response.write(picture.subarray(0, HEADER_LENGTH));
    const write = () => {
      while (!response.destroyed && response.write(comment));
    };
    response.on("drain", write);
    write();
  },
};

let application: TestApplication;
let app: RunningApplication;
let server: Server;

beforeAll(async () => {
  server = createServer((request, response) => {
    response.setHeader("Content-Type", "image/png");
    answers[request.url ?? ""]?.(request, response);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  application = await prepareApplication();
  app = await application.start();
  await app.run(async ({ BrowserWindow, session }, url) => {
    session.defaultSession.webRequest.onHeadersReceived((_, callback) => callback({}));
    await new BrowserWindow({ show: false }).loadURL(url);
  }, application.pageUrl());
});
afterAll(async () => {
  await application?.stop();
  server.closeAllConnections();
  server.close();
});

test.each([
  ["/announced", "load"],
  ["/chunked", "load"],
  ["/moved", "load"],
  ["/endless", "error"],
  ["/animated", "error"],
])("a page receives a picture, but none that would block it: %s", async (path, expected) => {
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;
  const event = await app.run(
    ({ BrowserWindow }, url) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
        `new Promise((resolve) => {
          const image = new Image();
          image.onload = image.onerror = ({ type }) => resolve(type);
          image.src = "${url}";
        })`,
      ),
    address,
  );
  expect(event).toBe(expected);
});

test.each([
  ["a short picture", "OK", { "Content-Length": "9" }, false],
  ["a long one", "OK", { "Content-Length": "999999" }, true],
  ["one without a length", "OK", {}, true],
  ["an empty length", "OK", { "Content-Length": "" }, true],
  ["chunks", "OK", { "Content-Length": "9", "Transfer-Encoding": "chunked" }, true],
  ["compressed data", "OK", { "Content-Length": "9", "Content-Encoding": "gzip" }, true],
  ["HTTP/2, where the length isn't binding", "", { "content-length": "9" }, true],
])("may block the page: %s", (_, responseStatusText, headers, expected) => {
  const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }));
  const paused = { requestId: "", frameId: "", resourceType: "Image" };
  const request = { url: "", method: "GET", headers: {} };
  expect(mayBlockPage({ ...paused, request, responseStatusText, responseHeaders })).toBe(expected);
});
