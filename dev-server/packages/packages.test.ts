import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import type { Message } from "@dev-server/company/types";
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { PAPER, type PackageFiles, TICKETS } from "./sources";

interface Entry {
  name: string;
  version: string;
  download?: string;
  md5: string;
}

let server: DevServer;
let mia: Peer;
beforeAll(async () => {
  server = await startDevServer({ answerDelay: 10 });
  mia = await Peer.logIn(server.address, "mia");
});
afterAll(() => server.stop());

const getList = async () => (await mia.ask("extensiongetlist")) as Entry[];

test("all archives can be downloaded, and one has the wrong digest", async () => {
  const list = (await getList()).filter(({ download }) => download);
  const wrong: string[] = [];
  for (const { name, download = "", md5 } of list) {
    const response = await fetch(download);
    expect(response.status).toBe(200);
    const archive = Buffer.from(await response.arrayBuffer());
    if (createHash("md5").update(archive).digest("hex") !== md5) wrong.push(name);
  }
  expect(list.length).toBeGreaterThan(1);
  expect(wrong).toEqual(["damaged"]);
  expect((await fetch(`${server.address}packages/none.zip`)).status).toBe(404);
});

test("the bot only changes the next list", async () => {
  const tell = async (content: string) => {
    const answer = mia.next(({ method, data }) => {
      return method === "messagesend" && (data as Message[])[0]?.user === 0;
    });
    await mia.say("1&tavobot", content, { type: "botcommand", contentType: "text" });
    await answer;
  };
  const findTickets = async () => (await getList()).find(({ name }) => name === "tickets");
  const usual = await findTickets();
  await tell("packages new");
  const changed = await findTickets();
  expect(changed?.version).not.toBe(usual?.version);
  expect(changed?.md5).not.toBe(usual?.md5);
  await tell("packages none");
  expect(await getList()).toEqual([]);
  expect(await findTickets()).toEqual(usual);
});

test.each([
  ["extension", "abbreviations.vext"],
  ["app", "office-clocks.vext"],
])("on request for an %s, Robin sends %s", async (wish, name) => {
  const answer = mia.next(({ method, data }) => {
    return method === "messagesend" && (data as Message[])[0]?.contentType === "file";
  });
  await mia.say("1&5", `Do you have an ${wish} for me?`);
  const [message] = (await answer).data as Message[];
  expect(JSON.parse(message?.content ?? "").name).toBe(name);
});

/** Runs a package as clients do, with a global `Vext`. */
function run(files: PackageFiles, call: unknown) {
  const module = { exports: {} as Record<string, CallableFunction> };
  new Function("module", "Vext", files["index.js"] ?? "")(module, { call });
  return module.exports;
}

test.each([
  ["see #12, (#3)", "see [12], ([3])"],
  ['<a href="/x#4">#5</a> <code>#6</code>', '<a href="/x#4">#5</a> <code>#6</code>'],
  ['<b title="a > #7">#8</b>', '<b title="a > #7">[8]</b>'],
  ["&#39;a#9 #fff", "&#39;a#9 #fff"],
])("ticket numbers in %s", (html, linked) => {
  const tickets = run(TICKETS, vi.fn());
  tickets.onAttach?.({ serverData: { address: "https://t/" } });
  const links = linked.replace(/\[(\d+)\]/g, '<a href="https://t/$1">#$1</a>');
  expect(tickets.onRenderChatMessageContent?.(html)).toBe(links);
});

test("the theme that replaces the client's values defines all of them", () => {
  const namesIn = (css: string) => new Set(css.match(/--[\w-]+(?=:)/g));
  const own = namesIn(PAPER["paper.css"] ?? "");
  const needed = namesIn(readFileSync("app/style/tokens.css", "utf8"));
  expect([...needed].filter((name) => !own.has(name))).toEqual([]);
});
