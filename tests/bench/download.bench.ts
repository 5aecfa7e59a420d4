/*
 * Measures the application's download to disk against a local HTTP server that produces responses
 * of any requested size. The same page fetches the same address once with the download call and
 * once with a plain fetch that discards the data, and the ratio of the two times is reported. A
 * second test samples the memory of the application while it downloads a small and a large file.
 * The server runs in the test process and must be listening before the address is known.
 */
import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { report } from "@tests/bench/ratio";
import { type Application, startApplication } from "@tests/e2e/harness/application";
import { readMemory } from "@tests/e2e/harness/processes";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";

const MEGABYTE = 1_000_000;
const part = Buffer.alloc(MEGABYTE, "0123456789");

let application: Application;
let page: Page;
let server: Server;
let root: string;

/** The path gives the size of the response in megabytes. */
beforeAll(async () => {
  server = createServer(async (request, response) => {
    const size = Number(request.url?.slice(1));
    response.writeHead(200, { "Content-Length": size * MEGABYTE });
    for (let sent = 0; sent < size; sent += 1) {
      // A false result means that the buffer is full. Without waiting for "drain", the whole
      // response would gather in the memory of the test process.
      if (!response.write(part)) await once(response, "drain");
    }
    response.end();
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  root = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  application = await startApplication();
  page = await application.page();
  // The downloads call $platform directly, so the page has to have defined it first.
  await page.waitForFunction(() => "$platform" in window);
});
afterAll(async () => {
  await application?.stop();
  // Closing the server alone would leave open connections running.
  server.closeAllConnections();
  server.close();
});

const download = (size: number): Promise<number> =>
  page.evaluate(
    async ({ url, target }) => {
      const start = performance.now();
      await $platform.call("net.downloadFileWithRequest", url, target, { disableCache: true });
      return performance.now() - start;
    },
    { url: `${root}/${size}`, target: join(application.folder, "film.mp4") },
  );

/** Time for a page to fetch the same bytes without storing them. */
const drop = (size: number): Promise<number> =>
  page.evaluate(async (url) => {
    const start = performance.now();
    const { body } = await fetch(url, { cache: "no-cache" });
    // Reading each chunk without keeping it is the whole work of the loop.
    for await (const _ of body ?? []);
    return performance.now() - start;
  }, `${root}/${size}`);

test("a large download is saved at two fifths of the speed without a file", async () => {
  const ratios: number[] = [];
  for (let round = 0; round < 3; round += 1) {
    const [bare, own] = [await drop(500), await download(500)];
    ratios.push(own / bare);
  }
  // The middle of three sorted ratios is their median, so one disturbed round doesn't decide. Two
  // fifths of the speed means 1 / 0.4 = 2.5 times the time.
  report("500 MB to disk beside a bare page", ratios.sort((a, b) => a - b)[1] ?? 0, 2.5);
});

test("a download of 500 MB needs no more memory than one of 50", async () => {
  const peakOf = async (size: number): Promise<number> => {
    let peak = 0;
    const timer = setInterval(() => {
      peak = Math.max(peak, readMemory(application));
    }, 50);
    await download(size);
    clearInterval(timer);
    return peak;
  };
  // An unmeasured large download first, so that memory claimed only once isn't charged to the
  // second measurement.
  await download(500);
  const [small, large] = [await peakOf(50), await peakOf(500)];
  report("memory for 500 MB beside 50 MB", large / small, 1.25);
});
