import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { CodedError } from "@/utils/coded-error";
import { setDebugLogLevel } from "@/utils/debug";
import { getJSONData, getText, postJSON, postText, request, timeout } from "./http";

/** Encoded in the query, so that `maskSecrets` doesn't change it. */
interface Reply {
  status?: number;
  type?: string;
  body?: string;
  encoding?: BufferEncoding;
}

let server: Server;
let root: string;

const reply = (answer: Reply): string =>
  `${root}/?${new URLSearchParams({ answer: btoa(JSON.stringify(answer)) })}`;

beforeAll(async () => {
  setDebugLogLevel(0);
  server = createServer((message, response) => {
    const query = new URL(message.url ?? "", "http://here").searchParams.get("answer") ?? "";
    const {
      status = 200,
      type = "text/plain",
      body = "",
      encoding,
    }: Reply = JSON.parse(atob(query));
    response.writeHead(status, { "Content-Type": type });
    response.end(Buffer.from(body, encoding));
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  root = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

async function failureOf(promise: Promise<unknown>): Promise<CodedError> {
  const error = await promise.then(
    () => null,
    (reason: unknown) => reason,
  );
  if (error instanceof CodedError) return error;
  throw new Error(`Not a coded error: ${error}`);
}

test.each([
  [401, "HTTP_STATUS_401"],
  [405, "HTTP_STATUS_405"],
  [404, "HTTP_STATUS_ERROR"],
])("status %i is reported as %s, and the body can still be read", async (status, code) => {
  const error = await failureOf(request(reply({ status, body: "No entry" })));
  expect([error.code, error.message]).toEqual([code, `Status code is ${status}.`]);
  expect(error.detail).toMatch(/^Fetch from [\s\S]*Status: \d+[\s\S]*\n {8}Body: No entry$/);
  expect(await (error.getExtras("response") as Response).text()).toBe("No entry");
});

test("the error of a failed POST request contains the server's message", async () => {
  const error = await failureOf(postJSON(reply({ status: 500, body: '{"message":"x"}' })));
  expect(error.getExtras("responseText")).toBe('{"message":"x"}');
  expect(error.detail).toMatch(/^\{"message":"x"\}\n-{19}\nFetch from /);
});

test("reports that users can copy contain neither keys nor bodies", async () => {
  const options = {
    method: "POST",
    headers: { Authorization: "Bearer key-1" },
    body: "data=key-2",
  };
  const failures = [
    await failureOf(
      request(`${reply({ status: 403, body: '{"token":"key-3"}' })}&sid=key-4`, options),
    ),
    await failureOf(request("http://127.0.0.1:1/?sid=key-5", options)),
    await failureOf(getJSONData(`${reply({ body: "null" })}&sid=key-6`)),
  ];
  expect(failures.map(({ code }) => code)).toEqual([
    "HTTP_STATUS_403",
    "HTTP_REQUEST_FAIL",
    "HTTP_DATA_ERROR",
  ]);
  const shown = failures.map(({ detailMessage, extras: { request, url } }) => [
    detailMessage,
    request,
    url,
  ]);
  expect(JSON.stringify(shown)).not.toMatch(/key-\d/);
});

test.each([
  ['{"result":"ok","data":5}', 5],
  ['{"status":200,"data":[]}', []],
  ['{"status":"success","data":null}', null],
])("reads the data of %s", async (body, data) => {
  expect(await getJSONData(reply({ body }))).toEqual(data);
});

test.each([
  ['{"status":"fail","reason":"x"}', "WRONG_RESULT", "x"],
  ['{"status":"fail"}', "WRONG_RESULT", "The server data result is fail"],
  ["null", "HTTP_DATA_ERROR", "Server return a null json"],
])("a response %s is reported as %s", async (body, code, message) => {
  const error = await failureOf(getJSONData(reply({ body })));
  expect(error.code).toBe(code);
  expect(error.message).toContain(message);
});

test("the character set of a GET response is used, but not that of a POST response", async () => {
  const url = reply({ type: "text/html; charset=GB2312", body: "c4e3bac3", encoding: "hex" });
  expect(await getText(url)).toBe("你好");
  expect(await postText(url)).not.toBe("你好");
});

test("a request is cancelled after its timeout", async () => {
  await expect(timeout(new Promise(() => {}), 1)).rejects.toThrow("timeout");
});
