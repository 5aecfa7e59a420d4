import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import { join } from "node:path";
import { report } from "@tests/bench/ratio";
import { type Application, startApplication } from "@tests/e2e/harness/application";
import { afterAll, beforeAll, test } from "vitest";
import { WebSocketServer } from "ws";

const SIZE = 20_000_000;

let application: Application;
let server: Server;
let port = 0;
let file = "";

/**
 * Starts the application and, as baseline, a server that echoes messages and serves the same bytes.
 */
beforeAll(async () => {
  application = await startApplication();
  const bytes = randomBytes(SIZE);
  file = join(application.folder, "large");
  writeFileSync(file, bytes);
  server = createServer((_request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    response.end(bytes);
  });
  new WebSocketServer({ server }).on("connection", (socket) => {
    socket.on("message", (data, isBinary) => socket.send(data, { binary: isBinary }));
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const address = server.address();
  port = typeof address === "object" && address ? address.port : 0;
});
afterAll(async () => {
  server?.closeAllConnections();
  server?.close();
  await application?.stop();
});

test("a call to the main process is hardly slower than an echo", async () => {
  const page = await application.page();
  const [echo = 0, call = 0] = await page.evaluate(async (port) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}`);
    await new Promise((resolve) => socket.addEventListener("open", resolve, { once: true }));
    const echo = () =>
      new Promise((resolve) => {
        socket.addEventListener("message", resolve, { once: true });
        socket.send('["invoke",1,"app:getName"]');
      });
    const measure = async (work: () => Promise<unknown>) => {
      const start = performance.now();
      for (let round = 0; round < 100; round++) await work();
      return performance.now() - start;
    };
    // Measured in turns, so that other load on the machine affects both.
    const times: [number[], number[]] = [[], []];
    for (let turn = 0; turn < 21; turn++) {
      times[0].push(await measure(echo));
      times[1].push(await measure(window.shellAPI.getName));
    }
    socket.close();
    return times.map((list) => list.sort((a, b) => a - b)[10]);
  }, port);
  report("an asynchronous call beside a bare WebSocket echo", call / echo, 2);
});

test("a large file is transferred through the bridge at half the speed of a bare connection", async () => {
  const page = await application.page();
  const [fetched = 0, read = 0, calls = 0] = await page.evaluate(
    async ({ port, file }) => {
      const median = async (work: () => Promise<unknown>) => {
        const times: number[] = [];
        for (let round = 0; round < 7; round++) {
          const start = performance.now();
          await work();
          times.push(performance.now() - start);
        }
        return times.sort((a, b) => a - b)[3] ?? 0;
      };
      const bare = () => fetch(`http://_bare.localhost:${port}`).then((it) => it.arrayBuffer());
      const read = () => window.localAPI.fsReadFilePromise(file);
      const times = [await median(bare), await median(read)];
      // Other calls must go on during the transfer.
      let isReading = true;
      let calls = 0;
      const reading = read().then(() => {
        isReading = false;
      });
      while (isReading) {
        await window.shellAPI.getName();
        calls++;
      }
      await reading;
      return [...times, calls];
    },
    { port, file },
  );
  report("20 MB read through the bridge beside a bare fetch", read / fetched, 2);
  report("calls held up by a large file", calls > 5 ? 0 : 1, 0);
});
