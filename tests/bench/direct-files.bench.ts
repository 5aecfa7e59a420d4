/** Direct file transfers between two clients. */
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type DevServer, startDevServer } from "@dev-server/server";
import {
  accept,
  createFile,
  type FileClient,
  offerDirectly,
  startFileClient,
} from "@tests/e2e/harness/direct-files";
import { readMemory } from "@tests/e2e/harness/processes";
import { afterAll, beforeAll, test } from "vitest";
import { medianOf, report, undisturbed } from "./ratio";
import { addClocks, typeLetters } from "./typing";

/**
 * The connection stays on each page's window, because connectPages and sendBytes reach it through
 * separate evaluate calls that share no local variables.
 */
declare global {
  var bareConnection: RTCPeerConnection;
}

const MEGABYTE = 1_000_000;
const ROUNDS = 9;

let server: DevServer;
let mia: FileClient;
let tom: FileClient;

beforeAll(async () => {
  server = await startDevServer();
  [mia, tom] = await Promise.all([startFileClient(server, "mia"), startFileClient(server, "tom")]);
  for (const { page } of [mia, tom]) {
    await page.evaluate(() => Reflect.get(window, "$setDebugLogLevel")(2));
  }
});
afterAll(async () => {
  // When the setup fails halfway, some of these are still undefined despite their types, and the
  // optional calls let the rest be stopped.
  for (const client of [mia, tom]) await client?.stop();
  await server?.stop();
});

/** Transfers a file and returns the milliseconds from its first to its last byte on the disk. */
async function transfer(file: string, during = async () => {}): Promise<number> {
  const target = join(tom.application.folder, "received");
  // A file left by the previous transfer would end the second polling loop at once.
  rmSync(target, { force: true });
  await offerDirectly(mia, file);
  await accept(tom, target);
  // The data goes to a ".tmp" file first and appears under its final name at the end. The clock
  // starts with the former, so the offer and its acceptance don't count.
  while (!existsSync(`${target}.tmp`)) await sleep(1);
  const start = performance.now();
  // Runs inside the measured time, so a callback that takes longer than the transfer lengthens the
  // result.
  await during();
  while (!existsSync(target)) await sleep(1);
  const time = performance.now() - start;
  // Both clients must have dropped the row of this file, or the next transfer could meet a row
  // that is already finished.
  for (const { rows } of [mia, tom]) await rows.first().waitFor({ state: "detached" });
  return time;
}

/** Connects the two pages without using the application's code. */
async function connectPages(): Promise<void> {
  const offer = await mia.page.evaluate(async () => {
    window.bareConnection = new RTCPeerConnection();
    // An offer without a channel would have no section for data. Its label gives NaN as the
    // remaining bytes on the other side, which does no harm as nothing is sent through it.
    bareConnection.createDataChannel("first");
    await bareConnection.setLocalDescription();
    // The description is handed over once, with no later exchange of candidates, so it has to
    // contain all of them before it is returned.
    while (bareConnection.iceGatheringState !== "complete") {
      await new Promise(requestAnimationFrame);
    }
    return bareConnection.localDescription as RTCSessionDescriptionInit;
  });
  const answer = await tom.page.evaluate(async (description) => {
    window.bareConnection = new RTCPeerConnection();
    bareConnection.ondatachannel = ({ channel }) => {
      // The label of a channel announces how many bytes will come. For "30000000" the rest falls
      // from 30,000,000 to 0, and only then does the answer go back.
      let rest = Number(channel.label);
      channel.onmessage = ({ data }) => {
        rest -= data.byteLength;
        if (rest === 0) channel.send("all");
      };
    };
    await bareConnection.setRemoteDescription(description);
    await bareConnection.setLocalDescription();
    while (bareConnection.iceGatheringState !== "complete") {
      await new Promise(requestAnimationFrame);
    }
    return bareConnection.localDescription as RTCSessionDescriptionInit;
  }, offer);
  await mia.page.evaluate((given) => bareConnection.setRemoteDescription(given), answer);
}

/** Time to send as many bytes from memory, which are dropped on arrival. */
const sendBytes = (size: number): Promise<number> =>
  mia.page.evaluate(async (total) => {
    const channel = bareConnection.createDataChannel(String(total));
    await new Promise((resolve) => {
      channel.onopen = resolve;
    });
    // Listens before the first byte is sent, so that the answer can't arrive unnoticed. Waiting
    // for it makes the time cover the arrival and not just the queueing.
    const isThrough = new Promise((resolve) => {
      channel.onmessage = resolve;
    });
    const slice = new Uint8Array(81_920);
    channel.bufferedAmountLowThreshold = 32_768;
    const start = performance.now();
    // 30,000,000 bytes make 366 full slices and a last one of 17,280 bytes. Since subarray stops
    // at the end of the slice, a larger rest is harmless, and the rest ends below zero.
    for (let rest = total; rest > 0; rest -= slice.length) {
      channel.send(slice.subarray(0, rest));
      // Holds the queue to at most 32,768 bytes before each send, thus 114,688 after it. The
      // handler is set in the same task as the check, so the event can't fire in between.
      if (channel.bufferedAmount <= 32_768) continue;
      await new Promise((resolve) => {
        channel.onbufferedamountlow = resolve;
      });
    }
    await isThrough;
    channel.close();
    return performance.now() - start;
  }, size);

test("a file is transferred from disk to disk at three fifths of the speed without files", async () => {
  const size = 30 * MEGABYTE;
  const file = createFile(mia, "film.mkv", size);
  await connectPages();
  // One run of each kind goes unmeasured, so that the costs of a first run don't enter the
  // medians.
  await sendBytes(size);
  await transfer(file);
  const times: { own: number; bare: number }[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    times.push({ bare: await sendBytes(size), own: await transfer(file) });
  }
  // Megabytes per second from the median time: 30 MB in 300 ms are 30 / 0.3 = 100 MB/s.
  const rateOf = (name: "own" | "bare") =>
    size / MEGABYTE / (medianOf(times.map((round) => round[name])) / 1000);
  console.log(`${rateOf("own").toFixed()} MB/s, bare bytes ${rateOf("bare").toFixed()} MB/s`);
  // With equal sizes, the quotient of the rates is the file's time over the bare time. Bare bytes
  // at 100 MB/s and a file at 60 MB/s give 1.67, which is just the bound.
  report("time for a file beside bare bytes", rateOf("bare") / rateOf("own"), 1 / 0.6);
});

/** The highest memory of both applications during a transfer. */
async function peakOf(megabytes: number): Promise<number> {
  const file = createFile(mia, `${megabytes}.mkv`, megabytes * MEGABYTE);
  let peak = 0;
  // Samples both applications together every 50 ms, so the peak is that of their sum and a shorter
  // spike can be missed.
  const timer = setInterval(() => {
    peak = Math.max(peak, readMemory(mia.application) + readMemory(tom.application));
  }, 50);
  await transfer(file);
  clearInterval(timer);
  return peak;
}

test("a file of 300 MB needs no more memory than one of 50 MB", async () => {
  // Memory that is taken once and then kept is claimed here, before the small file is measured.
  // Otherwise it would count for the large one alone.
  await peakOf(300);
  const [small, large] = [await peakOf(50), await peakOf(300)];
  report("memory for 300 MB beside 50 MB", large / small, 1.25);
});

test("typing isn't slower while a file is being received", async () => {
  const field = ".app-chat:not(.hidden) .app-chat-sendbox-editor";
  const { page } = tom;
  await page.evaluate(addClocks);
  const file = createFile(mia, "large.mkv", 150 * MEGABYTE);
  const type = async (times: number[]): Promise<void> => {
    await page.locator(field).click();
    times.push(await typeLetters(page, field));
  };
  const atRest: number[] = [];
  const during: number[] = [];
  // Alternating between rest and transfer spreads any drift of the machine over both lists.
  for (let round = 0; round < 5; round++) {
    await type(atRest);
    // The letters are typed as soon as the first bytes are on the disk, while the transfer goes
    // on.
    await transfer(file, () => type(during));
  }
  const [before, after] = [undisturbed(atRest), undisturbed(during)];
  console.log(`a letter: ${before.toFixed(1)} ms, during a transfer ${after.toFixed(1)} ms`);
  report("time for a letter during a transfer", after / before, 1.2);
});

test("a slow disk doesn't increase the memory for a received file", async () => {
  // The page sends blocks of a file to the main process with `fetch`.
  await tom.page.evaluate(() => {
    // Delays only requests with a Blob as their body, by 800 ms each. Object() turns a missing
    // second argument into an empty object, so plain requests pass. The replacement stays in the
    // page, which is why the tests that need the normal speed come before this one.
    const { fetch: ask } = window;
    window.fetch = async (...request) => {
      if (Object(request[1]).body instanceof Blob) {
        await new Promise((resolve) => setTimeout(resolve, 800));
      }
      return ask(...request);
    };
  });
  // Data arrives faster than it is stored here. If the blocks piled up in memory, the peak would
  // grow with the size of the file.
  const [small, large] = [await peakOf(50), await peakOf(300)];
  report("memory for 300 MB beside 50 MB on a slow disk", large / small, 1.25);
});
