/**
 * Two people write to each other through accidents of all kinds. No message is lost, doubled or out of
 * order, and drafts are still there. Normally it's a few fixed ones; the variables `ACCIDENTS`, a
 * number, and `SEED` start a random run.
 */
import { type DevServer, startDevServer } from "@dev-server/server";
import { mountSmallDisk, type SmallDisk } from "@tests/small-disk";
import type { Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { setClock } from "./harness/clock";
import { logInAs, openChat, openMainWindow } from "./harness/main-window";

declare global {
  var $chatsStore: typeof import("@/core/im/chats-store").chatsStore;
  var $chatMessagesStore: typeof import("@/core/im/chat-messages-store").chatMessagesStore;
}

const { ACCIDENTS, SEED = "1" } = process.env;

const PAIR = "1&2";
const HOUR = 3_600_000;
/** What was typed so shortly before a crash may be lost, in milliseconds. */
const FRESH = 1000;
/** How long after a full disk everything is saved again. */
const SAVED_AGAIN = 5000;
const DISK_SIZE = 80;

/** Returns the same numbers in each run, from 0 to below the limit. */
function createRandom(seed: number): (limit: number) => number {
  let state = seed;
  return (limit) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
}
const random = createRandom(Number(SEED));

const pause = (time: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, time));

interface Written {
  readonly text: string;
  readonly time: number;
  /** It may be lost in a crash, since the disk was full. */
  isUnsafe: boolean;
}

const FIXED = [
  "clock set back",
  "lost line",
  "lost request",
  "doubled answer",
  "another account",
  "crash on a full disk",
] as const;

let server: DevServer;

class Writer {
  page!: Page;
  private application: Application | undefined;
  private readonly disk: SmallDisk | null = mountSmallDisk(DISK_SIZE);
  private written: Written[] = [];
  private draft: Written = { text: "", time: 0, isUnsafe: false };
  private isDiskFull = false;
  private recovery: ReturnType<typeof setTimeout> | undefined;
  private isInterrupted = false;
  private count = 0;
  /** Both write at the same time. */
  private readonly random = createRandom(Number(SEED) + 1);
  /** Texts that were sent again: they follow later ones. */
  readonly repeated = new Set<string>();

  /** @param own the chat with oneself */
  constructor(
    readonly account: string,
    private readonly own: string,
  ) {}

  async start(): Promise<void> {
    this.application = await startApplication({
      config: { ui: { defaultLang: "en" } },
      ...(this.disk && { env: { XDG_CONFIG_HOME: this.disk.folder } }),
      ...(this.application && { after: this.application }),
    });
    this.page = await openMainWindow(this.application);
    await this.logIn();
  }

  async stop(): Promise<void> {
    await this.application?.stop();
    this.disk?.remove();
  }

  async logIn(account = this.account): Promise<void> {
    await logInAs(this.page, server, account);
    await this.page.waitForFunction(() => $chatsStore.isReady);
  }

  // Writing

  private get box() {
    return this.page.locator(".app-chat:not(.hidden) .app-chat-sendbox-editor");
  }

  open(gid = PAIR): Promise<void> {
    return openChat(this.page, gid);
  }

  private note(text: string): Written {
    return { text, time: Date.now(), isUnsafe: this.isDiskFull };
  }

  /** An interruption ends it after the present text. */
  async write(): Promise<void> {
    this.isInterrupted = false;
    try {
      for (let left = 2 + this.random(5); left > 0 && !this.isInterrupted; left--) {
        const text = `${this.account} ${String(this.count++).padStart(4, "0")}`;
        this.written.push(this.note(text));
        await this.page.keyboard.type(text);
        await this.page.keyboard.press("Enter");
        await pause(30 + this.random(150));
      }
    } catch (error) {
      if (!this.isInterrupted) throw error;
    }
  }

  private async replace(text: string): Promise<void> {
    await this.page.keyboard.press("Control+A");
    await this.page.keyboard.press("Delete");
    await this.page.keyboard.type(text);
  }

  async beginDraft(): Promise<void> {
    await this.open(this.own);
    this.draft = this.note(`begun ${this.count++}`);
    await this.replace(this.draft.text);
    await this.open();
  }

  // Accidents

  async crash(): Promise<void> {
    this.isInterrupted = true;
    const end = Date.now();
    this.application?.process.kill("SIGKILL");
    await this.application?.ended();
    this.disk?.empty();
    await this.start();
    await this.check(end);
  }

  async reload(writing: Promise<void>): Promise<void> {
    this.isInterrupted = true;
    await writing;
    const end = Date.now();
    await Promise.all([
      this.page.waitForEvent("load"),
      this.page.evaluate(() => shellAPI.currentWindow.reload()).catch(() => {}),
    ]);
    await this.page.waitForFunction(() => "$server" in globalThis, null, { polling: 50 });
    await this.logIn();
    await this.check(end);
  }

  async lendWindow(writing: Promise<void>): Promise<void> {
    this.isInterrupted = true;
    await writing;
    await this.logIn("zhao.min");
    const seen = await this.page.evaluate(() =>
      $chatsStore
        .getAllChats()
        .filter((chat) => chat.draft || chat.localMessagesList.length > 0)
        .map(({ gid }) => gid),
    );
    expect(seen).toEqual([]);
    await this.logIn();
    await this.check(0);
  }

  private async fillDisk(): Promise<void> {
    clearTimeout(this.recovery);
    this.isDiskFull = true;
    // As before a crash, what was typed a moment ago isn't saved yet.
    for (const one of [...this.written, this.draft]) {
      one.isUnsafe ||= one.time > Date.now() - FRESH;
    }
    this.disk?.fill(random(3) * 50_000);
    const group = server.actions.chatNamed("客户端研发组");
    for (let left = 30 + random(60); left > 0; left--) {
      server.actions.write("zhao.min", group, "x".repeat(2000));
      await pause(20);
    }
  }

  async crashOnFullDisk(): Promise<void> {
    await this.fillDisk();
    await this.crash();
    this.isDiskFull = false;
  }

  async liveOnFullDisk(): Promise<void> {
    await this.fillDisk();
    this.disk?.empty();
    this.recovery = setTimeout(() => {
      this.isDiskFull = false;
      for (const one of [...this.written, this.draft]) one.isUnsafe = false;
    }, SAVED_AGAIN);
  }

  // Checks

  private readUnsent(): Promise<string[]> {
    return this.page.evaluate(
      (gid) =>
        $chatsStore
          .getChat(gid)
          ?.localMessagesList.map((id) => $chatMessagesStore.peekCacheItem(id)?.content ?? "") ??
        [],
      PAIR,
    );
  }

  async settle(): Promise<void> {
    await waitFor(`${this.account} to be online`, () =>
      this.page.evaluate(async (gid) => {
        if (!$profile.isUserOnline) await $server.reconnect().catch(() => {});
        const unsent = $chatsStore.getChat(gid)?.localMessagesList ?? [];
        const isSending = unsent.some((id) => $chatMessagesStore.peekCacheItem(id)?.isSending);
        // After a lost answer, the client asks the server what it has.
        const isKnown = $chatMessagesStore.catchUp.syncPoint.held.length === 0;
        return $profile.isUserOnline && $chatMessagesStore.isReady && !isSending && isKnown;
      }, PAIR),
    );
  }

  /**
   * Each text is in exactly one place: on the server, in an unsent message or in the send box.
   *
   * @param end the time of a crash; 0 when nothing may be lost
   */
  async check(end = 0): Promise<void> {
    const mayBeLost = ({ time, isUnsafe }: Written): boolean => time > end - FRESH || isUnsafe;
    await this.open(this.own);
    const draft = (await this.box.innerText()).trim();
    if (end === 0 || !mayBeLost(this.draft)) expect(draft).toBe(this.draft.text);
    this.draft = { ...this.draft, text: draft };
    await this.open();
    await this.settle();
    const left = (await this.box.innerText()).trim();
    const inBox = left && this.written.findLast(({ text }) => text.startsWith(left))?.text;
    if (left) await this.replace("");
    const unsent = await this.readUnsent();
    const texts = taken().map(([, text]) => text);
    this.written = this.written.filter((one) => {
      const places = [
        ...texts.filter((text) => text === one.text).map(() => "server"),
        ...unsent.filter((text) => text === one.text).map(() => "unsent"),
        // On a full disk, the removal of a draft can't be saved either.
        ...(inBox === one.text && !one.isUnsafe ? ["box"] : []),
      ];
      if (places.length > 1 || (places.length === 0 && !(end > 0 && mayBeLost(one)))) {
        throw new Error(`"${one.text}" is in [${places}].`);
      }
      return places.length === 1 && places[0] !== "box";
    });
  }

  async sendAgain(): Promise<void> {
    await this.open();
    for (const text of await this.readUnsent()) {
      this.repeated.add(text);
      const message = this.page.locator(".app-message-body", { hasText: text });
      // It can be outside the visible part of the list.
      await message.getByRole("button", { name: "Send again" }).dispatchEvent("click");
      await message.locator(".is-send-failed").waitFor({ state: "detached" });
      await this.settle();
    }
  }

  get expected(): readonly string[] {
    return this.written.map(({ text }) => text);
  }

  /** The shared chat as this client has it, in memory and on its disk. */
  readChat(from: number, to: number) {
    return this.page.evaluate(
      async ([gid, first, last]) => {
        const indexes = Array.from({ length: last - first + 1 }, (_, place) => first + place);
        const messages = await $chatMessagesStore.asyncGetMessages(gid, indexes, "index");
        await $chatMessagesStore.unsaved.flush();
        const rows = await $getDatabaseTable()?.chatMessages?.where("cgid").equals(gid).toArray();
        return {
          held: messages.map((message) => [message?.index, message?.content]),
          saved: rows
            ?.map(({ index, content }) => [index, content])
            .filter(([index]) => Number(index) >= first),
        };
      },
      [PAIR, from, to] as const,
    );
  }
}

const mia = new Writer("mia", "1&1");
const tom = new Writer("tom", "2&2");
const writers = [mia, tom];
let first = 0;

const taken = (): [index: number, text: string][] =>
  server.actions.messages(PAIR, first).map(({ index, content }) => [index, content]);

/** @param writing what the writer types meanwhile */
type Accident = (writer: Writer, writing: Promise<void>) => unknown;

const times = 1;
const accidents: Readonly<Record<string, Accident>> = {
  crash: (writer) => writer.crash(),
  reload: (writer, writing) => writer.reload(writing),
  "another account": (writer, writing) => writer.lendWindow(writing),
  "full disk": (writer) => writer.liveOnFullDisk(),
  "crash on a full disk": (writer) => writer.crashOnFullDisk(),
  "clock set forward": ({ page }) => setClock(page, HOUR),
  "clock set back": ({ page }) => setClock(page, -HOUR),
  "lost line": ({ account }) => server.actions.cut(account),
  "lost answer": ({ account }) =>
    server.control.rules.add({ on: "messagesend", do: "drop", account, times }),
  "lost request": ({ account }) =>
    server.control.rules.add({ on: "messagesend", part: "request", do: "drop", account, times }),
  "doubled answer": ({ account }) =>
    server.control.rules.add({ on: "messagesend", do: "double", account, times }),
};

afterAll(async () => {
  for (const writer of writers) await writer.stop();
  await server.stop();
});

test("no message is lost, duplicated or out of order", { timeout: 3_600_000 }, async () => {
  server = await startDevServer({ port: 0 });
  first = server.actions.messages(PAIR).length + 1;
  await Promise.all(writers.map((writer) => writer.start()));
  for (const writer of writers) await writer.open();
  const kinds = Object.keys(accidents);
  const plan = ACCIDENTS
    ? Array.from({ length: Number(ACCIDENTS) }, () => kinds[random(kinds.length)] ?? "")
    : FIXED;
  for (const [number, kind] of plan.entries()) {
    const [victim, other] = random(2) ? [mia, tom] : [tom, mia];
    const story = `Accident ${number}, ${kind} of ${victim.account}`;
    console.log(story);
    try {
      if (random(2)) await victim.beginDraft();
      const writing = [victim.write(), other.write()] as const;
      await pause(random(600));
      await accidents[kind]?.(victim, writing[0]);
      await Promise.all(writing);
      for (const writer of writers) await writer.check();
    } catch (error) {
      throw new Error(`${story}: ${error}`, { cause: error });
    }
  }
  for (const writer of writers) await writer.sendAgain();
  for (const writer of writers) {
    await writer.settle();
    const texts = taken().map(([, text]) => text);
    const own = texts.filter((text) => text.startsWith(writer.account));
    expect([...own].sort()).toEqual(writer.expected);
    const inTime = own.filter((text) => !writer.repeated.has(text));
    expect(inTime).toEqual([...inTime].sort());
    const last = taken().at(-1)?.[0] ?? 0;
    expect(await writer.readChat(first, last)).toEqual({ held: taken(), saved: taken() });
  }
  expect(server.control.wrong()).toEqual([]);
});
