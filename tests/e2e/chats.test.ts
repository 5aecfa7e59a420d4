/** No message is lost or doubled when the connection, the server or the program fails. */
import type { ServerOptions } from "@dev-server/options";
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";

/** How long the client waits for lost answers, in milliseconds. Logins may take longer. */
const ANSWER_TIMEOUT = 1500;
const PAIR = "1&2";

let script: string;
let server: DevServer;
let mia: Client;
let tom: Client;
const applications: Application[] = [];

interface Client {
  readonly application: Application;
  readonly page: Page;
}

async function startApplicationPage(after?: Application): Promise<Client> {
  const application = await startApplication({
    env: { BROWSER_URL_PARAMS: "ENTRY=blank" },
    ...(after && { after }),
  });
  applications.unshift(application);
  const page = await application.page();
  await loadIntoPage(page, script);
  await page.evaluate(() => {
    // Debug logs record a stack trace for each message.
    $setDebugLogLevel(2);
    return imPage.ready;
  });
  return { application, page };
}

const logIn = (page: Page, account: string) =>
  page.evaluate(
    ([address, name]) =>
      imPage.login({ server: address, account: name, authKey: "tavrix" }).then(() => {}),
    [server.address, account] as const,
  );

/** Logs in, and reconnects after each lost connection. */
async function stayOnline({ page }: Client, account: string): Promise<void> {
  await logIn(page, account);
  await page.evaluate((timeout) => {
    imPage.config.system["socket.timeout"] = timeout;
    void imPage.stayOnline();
  }, ANSWER_TIMEOUT);
}

const savedIn = async (page: Page, gid: string) =>
  (await page.evaluate((one) => imPage.saved(one), gid)).map(([, , content]) => content);

const settle = ({ page }: Pick<Client, "page">) =>
  waitFor("everything missed to come", () => page.evaluate(() => imPage.isSettled()));

const newServer = async (options: Partial<ServerOptions> = {}) => {
  await server?.stop();
  server = await startDevServer(options);
};

beforeAll(async () => {
  script = await bundleForPage("tests/e2e/harness/im-page.ts");
  [mia, tom] = await Promise.all([startApplicationPage(), startApplicationPage()]);
});
afterAll(async () => {
  for (const application of applications) await application.stop();
  await server?.stop();
});

/** Unread messages according to the server. */
function countUnread(account: string, gid: string): number {
  const chat = server.actions.ask(account, "chatgetbygid", [gid]);
  return (
    server.actions.messages(gid).length - Number(Reflect.get(Object(chat), "lastReadMessageIndex"))
  );
}

describe("one client", () => {
  let page: Page;
  beforeAll(() => {
    page = mia.page;
  });

  /** Starts a new server and logs in to it, in the same page. */
  const enter = async (options: Partial<ServerOptions> = {}) => {
    await newServer(options);
    await logIn(page, "mia");
    await settle({ page });
  };
  const reconnect = () => page.evaluate(() => imPage.reconnect().then(() => {}));
  const loseLine = async () => {
    server.actions.cut("mia");
    await waitFor("the client to notice", () => page.evaluate(() => !imPage.isSettled()));
  };
  const unreadOf = (gid: string) =>
    page.evaluate((one) => imPage.chatsStore.getChat(one)?.unreadMessagesCount, gid);

  test.each([
    ["at the first attempt", false],
    ["after the connection was lost again during the first attempt", true],
  ])("missed changes are loaded after being offline: %s", async (_, isAnswerLost) => {
    await enter();
    const chats = [
      PAIR,
      ...["客户端研发组", "代码评审"].map((name) => server.actions.chatNamed(name)),
    ];
    const [opened = ""] = chats;
    await page.evaluate((gid) => imPage.openChat(gid), opened);
    await loseLine();
    const written = Array.from({ length: 500 }, (__, number) => {
      const gid = chats[number % chats.length] ?? "";
      return server.actions.write("tom", gid, `missed ${number}`);
    });
    if (isAnswerLost) {
      server.control.rules.add({ on: "messagesyncmissed", do: "drop", times: 1 });
      await reconnect();
      // A push on the new connection doesn't mean that the missed messages are here.
      written.push(server.actions.write("tom", opened, "in between"));
      await waitFor("the push", async () => (await savedIn(page, opened)).includes("in between"));
      await loseLine();
    }
    await reconnect();
    await settle({ page });
    for (const gid of chats) {
      const expected = written.filter(({ cgid }) => cgid === gid).map(({ content }) => content);
      const saved = await savedIn(page, gid);
      expect(saved.slice(-expected.length)).toEqual(expected);
      expect(new Set(saved).size).toBeGreaterThanOrEqual(expected.length);
      await waitFor("the same unread messages here and there", async () => {
        const unread = await unreadOf(gid);
        return unread === countUnread("mia", gid) && (unread === 0) === (gid === opened);
      });
    }
    const found = await page.evaluate(
      (gids) => imPage.searchChatsMessagesInDatabase("missed", gids, { returnType: "count" }),
      chats,
    );
    expect(found.reduce((sum, result) => sum + (result?.count ?? 0), 0)).toBe(500);
    const { list } = await page.evaluate((gid) => imPage.shown(gid), opened);
    expect(list.at(-1)?.[2]).toBe(written.findLast(({ cgid }) => cgid === opened)?.content);
    expect(server.control.wrong()).toEqual([]);
  });

  test("changes from another client of the same account appear, also on the badge", async () => {
    await enter();
    const phone = await Peer.logIn(server.address, { account: "mia", device: "mobile" });
    const group = server.actions.chatNamed("客户端研发组");
    const badge = () => page.evaluate(() => imPage.getBadge());
    const total = await page.evaluate(() => imPage.chatsStore.getUnreadMessageCount());
    await waitFor("the badge of this account", async () => (await badge()) === total);
    const unread = (await unreadOf(group)) ?? 0;
    expect(unread).toBeGreaterThan(0);
    await phone.ask("chatmute", [true, group]);
    await waitFor(
      "the badge without the muted chat",
      async () => (await badge()) === total - unread,
    );
    await phone.ask("chatmute", [false, group]);
    await waitFor("the badge with it", async () => (await badge()) === total);
    const last = server.actions.messages(group).length;
    await phone.ask("chatsetlastreadmessagebyindex", [group, last]);
    await waitFor("the badge after reading", async () => (await badge()) === total - unread);

    const said = await phone.say(PAIR, "a mistake");
    await phone.ask("chatpinmessages", [PAIR, [said.id], phone.id]);
    await phone.ask("messageretract", [
      [phone.message(PAIR, "", { gid: said.gid, deleted: true })],
    ]);
    await waitFor("the recalled message", () =>
      page.evaluate(
        ([gid, id]) =>
          imPage.chatMessagesStore.getMessage(id)?.retracted &&
          imPage.chatsStore.getChat(gid)?.isPinnedMessage(id),
        [PAIR, said.id] as const,
      ),
    );
    await phone.leave();
  });

  test("chatting works on a full disk, and the messages are saved when there is space again", async () => {
    await enter();
    await page.evaluate(() => {
      const { put } = IDBObjectStore.prototype;
      IDBObjectStore.prototype.put = () => {
        throw new DOMException("The disk is full.", "QuotaExceededError");
      };
      Object.assign(globalThis, {
        makeRoom: () => {
          IDBObjectStore.prototype.put = put;
        },
      });
    });
    await page.evaluate((gid) => imPage.openChat(gid), PAIR);
    await page.evaluate((gid) => imPage.im.sendTextMessage("still here", { gid }), PAIR);
    server.actions.write("tom", PAIR, "me too");
    const both = ["still here", "me too"];
    await waitFor("both messages", async () => {
      const { list } = await page.evaluate((gid) => imPage.shown(gid), PAIR);
      return list.slice(-2).every(([, , content], place) => content === both[place]);
    });
    expect(await savedIn(page, PAIR)).not.toContain("me too");
    await page.evaluate(() => Reflect.get(globalThis, "makeRoom")());
    await waitFor("the rows", async () => (await savedIn(page, PAIR)).includes("me too"));
    expect((await savedIn(page, PAIR)).slice(-2)).toEqual(both);
  });

  test("the first message to a colleague appears on both sides", async () => {
    await enter();
    const sofia = await Peer.logIn(server.address, "sofia");
    const gid = ["1", String(sofia.id)].sort().join("&");
    const heard = sofia.next("messagesend");
    await page.evaluate((one) => {
      imPage.openChat(one);
      imPage.chatsStore.getChat(one);
      return imPage.im.sendTextMessage("Hello, we haven't met.", { gid: one }).then(() => {});
    }, gid);
    expect(await heard).toMatchObject({ data: [{ content: "Hello, we haven't met." }] });
    await sofia.say(gid, "Nice to meet you");
    const contents = async () =>
      (await page.evaluate((one) => imPage.shown(one), gid)).list.map(([, , content]) => content);
    await waitFor("the answer", async () => (await contents()).length === 2);
    expect(await contents()).toEqual(["Hello, we haven't met.", "Nice to meet you"]);
    await sofia.leave();
  });

  test("malicious messages don't crash the client, and the others in the group still arrive", async () => {
    await enter({ hostile: true });
    const gid = await page.evaluate(
      () => imPage.chatsStore.getAllChats().find(({ name }) => name?.startsWith("<img"))?.gid ?? "",
    );
    await page.evaluate((one) => imPage.openChat(one), gid);
    const count = server.actions.messages(gid).length;
    const broken = [{ id: {}, cgid: gid }, 7, null, { cgid: gid, content: "x", date: "never" }];
    const harmless = server.actions.write("tom", gid, "harmless");
    server.actions.push("mia", { method: "messagesend", data: [...broken, harmless] });
    await page.evaluate((one) => imPage.showFrom(one, 1), gid);
    await waitFor("all messages", async () => {
      const drawn = await page.evaluate((one) => imPage.draw(one), gid);
      return drawn.length >= count && drawn.some(({ summary }) => summary === "harmless");
    });
    expect(await page.title()).not.toBe("attacked");
    expect(await page.evaluate(() => Reflect.has({}, "polluted"))).toBe(false);
  });
});

test("messages that the server has received appear once and in order on both sides, the others as failed", {
  timeout: 240_000,
}, async () => {
  await newServer();
  const first = server.actions.messages(PAIR).length + 1;
  await Promise.all([stayOnline(mia, "mia"), stayOnline(tom, "tom")]);
  for (const { page } of [mia, tom]) await page.evaluate((gid) => imPage.openChat(gid), PAIR);

  const write = ({ page }: Client, name: string, from: number, count: number) =>
    page.evaluate(
      async ([gid, who, start, total]) => {
        const sent: Promise<unknown>[] = [];
        for (let number = start; number < start + total; number++) {
          sent.push(imPage.im.sendTextMessage(`${who} ${number}`, { gid }));
          await new Promise((resolve) => setTimeout(resolve, 8));
        }
        await Promise.all(sent);
      },
      [PAIR, name, from, count] as const,
    );
  const disturb = async (rounds: number) => {
    const { rules } = server.control;
    for (let round = 0; round < rounds; round++) {
      rules.add({ on: "messagesend", do: "drop", skip: 7, times: 3 });
      rules.add({ on: "messagesend", do: "double", skip: 5, times: 3 });
      rules.add({ on: "messagesend", part: "request", do: "drop", skip: 11, times: 2 });
      await new Promise((resolve) => setTimeout(resolve, 400));
      server.actions.cut(round % 2 === 0 ? "mia" : "tom");
    }
  };
  const writing = [write(mia, "mia", 0, 500), write(tom, "tom", 0, 250), disturb(5)];
  await Promise.all(writing.slice(1));
  tom.application.process.kill("SIGKILL");
  await tom.application.ended();
  tom = await startApplicationPage(tom.application);
  await stayOnline(tom, "tom");
  await tom.page.evaluate((gid) => imPage.openChat(gid), PAIR);
  await Promise.all([writing[0], write(tom, "tom", 250, 250), disturb(3)]);
  server.control.rules.clear();

  const taken = server.actions
    .messages(PAIR, first)
    .map(({ index, gid, content }) => [index, gid, content]);
  const contents = taken.map(([, , content]) => content);
  expect(new Set(contents).size).toBe(contents.length);
  for (const client of [mia, tom]) {
    await settle(client);
    await client.page.evaluate(([gid, from]) => imPage.showFrom(gid, from), [PAIR, first] as const);
    const since = (list: readonly (readonly [number, ...unknown[]])[]) =>
      list.filter(([index]) => index >= first);
    await waitFor("all messages to show", async () => {
      const { list } = await client.page.evaluate((gid) => imPage.shown(gid), PAIR);
      return since(list).length >= taken.length;
    });
    const { list, unsent } = await client.page.evaluate((gid) => imPage.shown(gid), PAIR);
    expect(since(list)).toEqual(taken);
    expect(since(await client.page.evaluate((gid) => imPage.saved(gid), PAIR))).toEqual(taken);
    if (client !== mia) continue;
    // The sender must know which messages failed.
    const all = Array.from({ length: 500 }, (_, number) => `mia ${number}`);
    const lost = all.filter((text) => !contents.includes(text));
    expect(lost.length).toBeGreaterThan(0);
    expect([...unsent].sort()).toEqual(lost.map((text) => `${text}: failed`).sort());
  }
  expect(server.control.wrong()).toEqual([]);
});
