/*
 * Tests the channel between page and main process, and the network and cookie features beside it,
 * in one running application. The setup registers the handlers in the main process and then loads
 * a page, which the tests share. Code reaches the main process through app.run and the page
 * through runInPage, and its results come back to be compared here. State carries over from test
 * to test: refusals stay in the log, and a header rule stays set once it has been added.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { WebSocket } from "ws";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
  waitUntil,
} from "./testing/application";

let application: TestApplication;
let app: RunningApplication;

// The handlers are registered before the page is loaded, so that its first call already finds
// them.
beforeAll(async () => {
  application = await prepareApplication();
  app = await application.start();
  await app.run(async ({ BrowserWindow, ipcMain }, url) => {
    ipcMain.handle("echo", (_, ...args) => args);
    ipcMain.handle("fail", () => {
      throw new TypeError("No such thing");
    });
    ipcMain.handle("large", (_, size: number) => Buffer.alloc(size, 7));
    // Answers after the listener has returned, which checks that sendSync waits for returnValue to
    // be set.
    ipcMain.on("wait", (event, ...args) => {
      setTimeout(() => {
        event.returnValue = args;
      }, 10);
    });
    ipcMain.on("report", (event, ...args) => event.reply("reported", ...args));
    await new BrowserWindow({ show: false }).loadURL(url);
  }, application.pageUrl("?WIN_NAME=main-1"));
});
// The application is undefined if its preparation failed; the question mark keeps that first error
// from being followed by another.
afterAll(() => application?.stop());

/**
 * Wraps the code in an async function, so that a script can use await and must return its result.
 * It runs in the first window and finds ipcRenderer in scope.
 */
const runInPage = (code: string) =>
  app.run(
    ({ BrowserWindow }, script) =>
      BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
        `(async () => { const { ipcRenderer } = bridge; ${script} })()`,
        true,
      ),
    code,
  );

/**
 * Source text, because the values are created inside the page. They cover what plain JSON would
 * lose, such as undefined, NaN, dates and bytes, objects with "$" keys, and a large array nested
 * in an object.
 */
const values = `[1.5, "ä中😀", null, undefined, [undefined, NaN], { $: "bytes", at: 0, x: [{ $: 1 }] },
  new Date(86400000), new Uint8Array([0, 255, 128]), { deep: new Uint8Array(400000).fill(9) }]`;
/**
 * JSON.stringify would omit undefined or turn it into null, as it does with NaN, so both become
 * words. Bytes shrink to length, second and last value: [0, 255, 128] gives [3,255,128], and the
 * large array gives [400000,9,9].
 */
const describe = `const describe = (list) => JSON.stringify(list, (_, value) =>
  value instanceof Uint8Array ? [value.length, value[1], value.at(-1)] :
  value === undefined ? "undefined" : Number.isNaN(value) ? "NaN" : value);`;

// Each second entry is an expression that is put into the page's script and gives the list of
// values that came back.
test.each([
  ["invoke", `await ipcRenderer.invoke("echo", ...values)`],
  ["sendSync", `ipcRenderer.sendSync("wait", ...values)`],
  [
    "send, with an event as its answer",
    `await new Promise((resolve) => {
      ipcRenderer.once("reported", (_, ...args) => resolve(args));
      ipcRenderer.send("report", ...values);
    })`,
  ],
])("values are transferred without changes: %s", async (_, call) => {
  // Both lists are described inside the page, so just two strings travel back and this last
  // transfer can't alter the comparison.
  const [sent, received] = (await runInPage(
    `${describe} const values = ${values}; return [describe(values), describe(${call})];`,
  )) as [string, string];
  expect(received).toBe(sent);
});

// Covers three failures: a handler that throws, a channel without a handler, and an argument that
// can't be copied. Each rejection is reduced to its message, in which the error's class name must
// survive.
test("errors and functions are transferred", async () => {
  expect(
    await runInPage(
      `const text = (error) => error.message;
       return [
         await ipcRenderer.invoke("fail").catch(text),
         await ipcRenderer.invoke("nobody").catch(text),
         await ipcRenderer.invoke("echo", () => 1).catch(text),
       ];`,
    ),
  ).toEqual([
    "Error invoking remote method 'fail': TypeError: No such thing",
    "Error invoking remote method 'nobody': Error: No handler registered for 'nobody'",
    expect.stringContaining("could not be cloned"),
  ]);
});

test("a small call isn't delayed by a large reply", async () => {
  // The large call starts first. "small" can come first in the list only if its reply doesn't have
  // to wait until the 20 million bytes have arrived.
  expect(
    await runInPage(
      `const order = [];
       const large = ipcRenderer.invoke("large", 20e6).then((bytes) => order.push(bytes.length));
       await ipcRenderer.invoke("echo", 1).then(() => order.push("small"));
       await large;
       return order;`,
    ),
  ).toEqual(["small", 20e6]);
});

/** The address of the channel's server, which an attacker could find by trying all ports. */
async function findChannel(): Promise<string> {
  // The page's resource timings list the request that sendSync made, whose address ends in the
  // channel name. Without an earlier sendSync("wait") there is no such entry, and new URL would
  // throw.
  const port = await runInPage(
    `return new URL(performance.getEntriesByType("resource").map(({ name }) => name)
       .find((name) => name.endsWith("/wait"))).port;`,
  );
  return `127.0.0.1:${port}`;
}

test("local programs, forged origins, frames, and other websites or local pages are refused", async () => {
  await runInPage(`ipcRenderer.sendSync("wait")`);
  const host = await findChannel();
  // Without a match the result is null, which counts as 0.
  const refusals = () => app.log().match(/>> Refused/g)?.length ?? 0;

  // Undefined stands for a client that sends no Origin header. Three origins with one socket and
  // one request each make the six refusals expected below.
  for (const origin of ["file://", "https://example.com", undefined]) {
    const status = await new Promise((resolve) => {
      const socket = new WebSocket(`ws://${host}/wrong-key`, { origin });
      socket.on("unexpected-response", (_, response) => resolve(response.statusCode));
      socket.on("open", () => resolve("open"));
      // An error event without a listener would throw and end the test early.
      socket.on("error", () => {});
    });
    // The origin is on both sides so that a failure shows which one was accepted.
    expect([origin, status]).toEqual([origin, 403]);
    const answer = await fetch(`http://${host}/wrong-key/wait`, {
      method: "POST",
      headers: { ...(origin && { Origin: origin }) },
    });
    expect(answer.status).toBe(403);
  }

  // Every refused attempt is logged.
  await waitUntil("the log", () => refusals() === 6);

  // Neither a frame with the application's own page file nor one with a web page may get the
  // bridge.
  const foreign = createServer((_, response) => {
    // This page tries a synchronous request to the channel's address and posts the outcome to its
    // parent, which can't read a frame of another origin: "in 403" for a refusal by status, "out"
    // for a blocked request.
    response.setHeader("Content-Type", "text/html");
    response.end(`<script>
      const request = new XMLHttpRequest();
      request.open("GET", "http://127.0.0.1:9/tavrix/greeting", false);
      try { request.send(); document.title = "in " + request.status; } catch { document.title = "out"; }
      parent.postMessage(document.title, "*");
    </script>`);
  });
  // Port 0 lets the system pick a free port, which is read from address() afterwards.
  await new Promise<void>((resolve) => foreign.listen(0, "127.0.0.1", resolve));
  const { port } = foreign.address() as AddressInfo;
  // The message listener is added before the frames are opened, so that the answer can't be
  // missed. Reading the bridge of the page's own frame may throw, which leaves "no"; "object"
  // would mean that the frame got it.
  expect(
    await runInPage(
      `const open = (src) => {
         const frame = Object.assign(document.createElement("iframe"), { src });
         document.body.append(frame);
         return new Promise((resolve) => { frame.onload = () => resolve(frame); });
       };
       const told = new Promise((resolve) => addEventListener("message", (event) => resolve(event.data)));
       open("http://127.0.0.1:${port}/");
       const own = await open(location.href);
       let reached = "no";
       try { reached = typeof own.contentWindow.bridge; } catch {}
       return [await told, reached];`,
    ),
  ).toEqual([expect.stringMatching(/^(out|in 403)$/), expect.stringMatching(/^(no|undefined)$/)]);
  // Six refusals were counted before the frames, so a seventh must come from them.
  await waitUntil("the log", () => refusals() > 6);

  // The window doesn't navigate, whatever address it is sent to.
  for (const address of [`http://127.0.0.1:${port}/`, "file:///etc/hostname"]) {
    // The listener is used up by one navigation, so each address gets its own.
    await app.run(({ BrowserWindow }) => {
      BrowserWindow.getAllWindows()[0]?.webContents.once("will-navigate", (event) =>
        event.preventDefault(),
      );
    });
    // The pause gives a navigation time to start before the page is examined.
    await runInPage(
      `location.href = ${JSON.stringify(address)}; await new Promise((r) => setTimeout(r, 300));`,
    );
    // A page that had been left would have no working bridge. The echo shows that the channel
    // still answers, not just that the object exists.
    expect(
      await runInPage(`return [typeof bridge, ...(await ipcRenderer.invoke("echo", 1))]`),
    ).toEqual(["object", 1]);
  }
  foreign.close();
});

test("our pages can send requests to servers without CORS headers after the rules were set", async () => {
  const requests: string[] = [];
  const server = createServer((request, response) => {
    // A preflight request names the header but doesn't carry it, so it is recorded as "OPTIONS
    // undefined" and the real one as "GET a".
    requests.push(`${request.method} ${request.headers["x-token"]}`);
    response.setHeader("Set-Cookie", "seen=1; Path=/");
    response.end("answer");
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/api`;
  // The custom header makes the browser send a preflight first. A request blocked by CORS rejects,
  // which becomes "refused" here.
  const ask = () =>
    runInPage(
      `return fetch("${address}", { headers: { "X-Token": "a" } }).then((r) => r.text(), () => "refused");`,
    );
  expect(await ask()).toBe("refused");
  // The rule adds the CORS headers that the server lacks. It also replaces the status of a
  // preflight with 204, since the browser requires a successful one before it sends the real
  // request.
  await app.run(({ session }) => {
    session.defaultSession.webRequest.onHeadersReceived(
      { urls: ["http://*/*"] },
      ({ frame, method, responseHeaders }, callback) =>
        callback({
          ...(method === "OPTIONS" && { statusLine: "HTTP/1.1 204 No Content" }),
          responseHeaders: {
            ...responseHeaders,
            "Access-Control-Allow-Origin": frame?.origin ?? "",
            "Access-Control-Allow-Headers": "*",
          },
        }),
    );
  });
  // Asks repeatedly, because the rule may take effect a little after app.run returns.
  await waitUntil("the rule to hold", async () => (await ask()) === "answer");
  // Shows that the token reached the server with the real request, beyond the page having received
  // an answer.
  expect(requests.filter((request) => request.startsWith("GET"))).toContain("GET a");
  server.close();
});

test("cookies can be set, read and removed", async () => {
  const url = "https://chat.example.com/";
  const names = await app.run(async ({ session }, address) => {
    const { cookies } = session.defaultSession;
    // Sorted, so that the test doesn't depend on the order in which cookies are returned.
    const list = async () => (await cookies.get({ url: address })).map(({ name }) => name).sort();
    await cookies.set({ url: address, name: "a", value: "1", expirationDate: 4e9 });
    // Set for the parent domain, so it must also be listed for the chat subdomain. The next cookie
    // belongs to another site and must not appear.
    await cookies.set({ url: address, name: "b", value: "2", domain: "example.com" });
    await cookies.set({ url: "https://other.example.org/", name: "c", value: "3" });
    const before = await list();
    await cookies.remove(address, "a");
    return [before, await list()];
  }, url);
  // Removing "a" must leave "b" alone, although both were set through the same address.
  expect(names).toEqual([["a", "b"], ["b"]]);
});
