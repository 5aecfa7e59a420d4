/**
 * Twenty packages: how long their start blocks the window, and what they cost when they don't listen.
 * Without any, nothing may be slower because they could replace views.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { afterAll, expect, test, vi } from "vitest";
import type { RawValues } from "@/core/db/entity";
import { ChatMessage } from "@/core/im/chat-message";
import { enter, leave, list, push } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { emitUserLoginEvent } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { triggerUIReady } from "@/core/ui";
import type { Extension } from "@/exts/base-extension";
import { createExtension } from "@/exts/extension";
import { triggerExtensionChange } from "@/exts/exts";
import { loadExtensionsModules } from "@/exts/runtime";
import { files } from "@/platform/testing/bridge";
import { setDebugLogLevel } from "@/utils/debug";
import { delay } from "@/utils/delay";
import MessageContentText from "@/views/chats/message-content/message-content-text";
import MessageListItem from "@/views/chats/message-list-item";
import { readWork, watchMainThread } from "./main-thread";
import { medianOf, report, undisturbed } from "./ratio";

setDebugLogLevel(0);

const COUNT = 20;
const SIZE = 100_000;
const ROUNDS = 15;
const MESSAGES = 1000;
const ARRIVING = 100;

/** Functions and a table, as in a bundle, and some work at the start. */
function writeCode(name: string): string {
  // The generated onReady reads table.length when it is called, not when it is defined, so the
  // table may be declared behind it. The steps pushed below fill that table while the module runs.
  const pieces = ["exports.onReady = () => { exports.total = table.length; }; const table = [];"];
  // The size grows by the length of the piece just pushed, so the loop stops once the steps alone
  // reach 100,000 characters. The opening piece and the line breaks come on top of that.
  for (let size = 0; size < SIZE; size += pieces.at(-1)?.length ?? 0) {
    const index = pieces.length;
    pieces.push(
      `function step${index}(value) { return "${name}" + value * ${index} + step${index - 1}?.name; }
      for (let row = 0; row < 20; row++) table.push({ row, text: step${index}(row), of: [${index}] });`,
    );
  }
  // Each step reads the name of the one before it, and step1 reads step0. Without this constant,
  // calling step1 would throw a ReferenceError, since ?. guards against undefined but not against
  // a missing declaration.
  return `const step0 = undefined; ${pieces.join("\n")}`;
}

function addPackage(_: unknown, index: number): Extension {
  const name = `package-${index}`;
  // The path has to equal localPath plus the manifest's main, such as /exts/package-0/main.js, and
  // the code must be in place before the extension is announced.
  files.set(`/exts/${name}/main.js`, new TextEncoder().encode(writeCode(name)));
  const manifest = { name, version: "1", type: "plugin", main: "main.js", hot: true };
  const extension = createExtension(
    { ...manifest, usesPermissions: "ext" },
    { localPath: `/exts/${name}` },
  );
  triggerExtensionChange(extension, "add");
  return extension;
}

afterAll(leave);

let user: User;
/**
 * Filled by the first test and used by the later ones, as is the user. While this is empty,
 * every() is true at once, so startPackages would wait for nothing and the comparison would
 * measure no packages.
 */
let packages: readonly Extension[] = [];

async function startPackages(): Promise<void> {
  emitUserLoginEvent("login", user, null, false);
  await vi.waitFor(() => expect(packages.every(({ isModuleLoaded }) => isModuleLoaded)).toBe(true));
}

function stopPackages(): void {
  for (const extension of packages) extension.detach();
}

/** Returns the longest time in which the page can't respond. */
async function watchPauses(work: () => Promise<void>): Promise<number> {
  // Each message is posted when the one before it is handled, so the time between two of them is
  // how long other work held the thread. Nested timers would add their own minimum delay to each
  // gap.
  const { port1, port2 } = new MessageChannel();
  let [last, longest, isOver] = [performance.now(), 0, false];
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    // Ends the exchange after the work. Otherwise the two ports would keep the thread busy during
    // the following measurements.
    if (!isOver) port2.postMessage(null);
  };
  port2.postMessage(null);
  await work();
  isOver = true;
  return longest;
}

test("starting 20 extensions", async () => {
  await initLang();
  user = await enter();
  user.permissions = ["@L6"];
  await loadExtensionsModules();
  triggerUIReady();
  packages = Array.from({ length: COUNT }, addPackage);
  const ratios: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const pause = await watchPauses(startPackages);
    const slowest = Math.max(...packages.map(({ loadTime = 0 }) => loadTime));
    // With a pause of 12 ms and a slowest load of 10 ms this is 1.2, which still passes. If no
    // package reports a load time, the division by zero gives Infinity and the test fails.
    ratios.push(pause / slowest);
    stopPackages();
  }
  expect(packages.flatMap(({ errors }) => errors)).toEqual([]);
  report("the longest pause beside the slowest package's own load", medianOf(ratios), 1.2);
});

/**
 * Shared by drawing and receiving, so no message repeats an id or gid, and each one is newer than
 * those before it.
 */
let lastID = 0;
const write = (): RawValues => {
  const id = ++lastID;
  const about = { id, index: id, gid: `m${id}`, cgid: "g", user: 2, date: 1_780_000_000_000 + id };
  return {
    ...about,
    type: "normal",
    contentType: "text",
    content: `The **build** ${id} is ready.`,
  };
};

/** Milliseconds of work for drawing many messages. */
async function draw(
  drawOne = (message: ChatMessage) => <MessageContentText key={message.gid} message={message} />,
): Promise<number> {
  const messages = Array.from({ length: MESSAGES }, () => new ChatMessage(write()));
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  const start = await readWork();
  // Without flushSync, render would only schedule the drawing, and the second reading could come
  // before it. The messages are created before the first reading and don't count.
  flushSync(() => root.render(messages.map(drawOne)));
  const work = (await readWork()) - start;
  root.unmount();
  return work;
}

/** Milliseconds of work in a second in which many messages arrive. */
async function receive(): Promise<number> {
  const start = await readWork();
  for (let count = 0; count < ARRIVING; count++) {
    push("messageSend", write());
    // 1000 / 100 gives a pause of 10 ms after each message, which spreads the 100 over at least
    // about a second.
    await delay(1000 / ARRIVING);
  }
  return (await readWork()) - start;
}

test.each([
  [`${MESSAGES} messages are drawn`, draw],
  [`${ARRIVING} messages a second arrive`, receive],
])("%s with 20 extensions that don't use it", async (name, measure) => {
  list({ gid: "g" });
  await watchMainThread();
  const [alone, beside]: [number[], number[]] = [[], []];
  // A first run whose result is dropped, so that one-time costs don't fall on the first measured
  // round.
  await measure();
  for (let round = 0; round < ROUNDS; round++) {
    // Both follow the same work, which can leave garbage behind.
    await startPackages();
    stopPackages();
    alone.push(await measure());
    await startPackages();
    beside.push(await measure());
    stopPackages();
  }
  report(`${name} beside 20 packages`, undisturbed(beside) / undisturbed(alone), 1.1);
});

test("messages that packages could replace", async () => {
  // The baseline draws the view directly, while the subject goes through MessageListItem, so their
  // ratio shows what the wrapper adds.
  const { OriginalView } = MessageListItem;
  const drawOwn = () => draw((message) => <OriginalView key={message.gid} message={message} />);
  const drawItems = () =>
    draw((message) => <MessageListItem key={message.gid} message={message} />);
  await watchMainThread();
  const [own, replaceable]: [number[], number[]] = [[], []];
  await drawItems();
  for (let round = 0; round < ROUNDS; round++) {
    own.push(await drawOwn());
    replaceable.push(await drawItems());
  }
  report("replaceable messages", undisturbed(replaceable) / undisturbed(own), 1.1);
});
