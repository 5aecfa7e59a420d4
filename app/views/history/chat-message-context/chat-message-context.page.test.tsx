/*
 * Draws ChatMessageContext in a browser page while a stub of socket.sendAndListen plays the
 * server. The stub serves a small fixed history from IDS, in which LOST is still named by a sync
 * but has no message. Each test draws the component around one id and reads the ids back from the
 * rendered texts. The flag isCut makes the stub throw, which imitates being offline.
 */
import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { setDebugLogLevel } from "@/utils/debug";
import ChatMessageContext from ".";

setDebugLogLevel(0);

/**
 * Ids 1 and 100 to 115. Because of the gap after 1, a page can't be found by just counting upwards
 * from its first id.
 */
const IDS = [1, ...Array.from({ length: 16 }, (_, place) => 100 + place)];
/** The server returns this id, but the message doesn't exist any more. */
const LOST = 106;
let isCut: boolean;

async function answer({ method, params }: { method?: string; params?: unknown }) {
  if (isCut) throw new Error("No line.");
  const given = params as readonly unknown[];
  if (method === "messageSync") {
    const [, from, reverse, limit] = given;
    // The start is inclusive in both directions: from 107 backwards with a limit of 3 gives 107,
    // 106 and 105. The filter returns a new array, so reversing it leaves IDS in order.
    const run = IDS.filter((id) => (reverse ? id <= Number(from) : id >= Number(from)));
    return (reverse ? run.reverse() : run).slice(0, Number(limit));
  }
  if (method !== "messageGetList") return null;
  const wanted = given.at(-1) as readonly number[];
  const about = { cgid: "a", user: 2, contentType: "plain", date: 1_700_000_000 };
  return wanted
    .filter((id) => id !== LOST)
    .map((id) => ({ ...about, id, index: id, gid: `m${id}`, content: `text ${id}` }));
}

beforeEach(async () => {
  isCut = false;
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
  list({ gid: "a" });
  vi.spyOn(socket, "sendAndListen").mockImplementation(answer as typeof socket.sendAndListen);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const listShown = () =>
  Array.from(stage.querySelectorAll(".app-message-content"), ({ textContent }) =>
    Number(textContent.replace("text ", "")),
  );
/**
 * Both ends use the same label, so 0 is the button above the messages and 1 the one below, as long
 * as both ends have more to load.
 */
const press = (place: number) =>
  page
    .getByRole("button", { name: lang.string("common.loadMore") })
    .nth(place)
    .click();

test("more messages are loaded in both directions, also if one of them is missing", async () => {
  draw(<ChatMessageContext cgid="a" messageID={108} recPerPage={3} />);
  // Four messages from 108 onwards, then the three places 107 to 105, of which 106 has no message.
  await vi.waitFor(() => expect(listShown()).toEqual([105, 107, 108, 109, 110, 111]));
  expect(stage.querySelector(".highlight")?.id).toBe("message-108");
  await press(0);
  await vi.waitFor(() => expect(listShown().slice(0, 4)).toEqual([102, 103, 104, 105]));
  await press(1);
  await vi.waitFor(() => expect(listShown().at(-1)).toBe(114));
  await press(1);
  await expect.element(page.getByText(lang.string("chat.noMoreMessage"))).toBeVisible();
  expect(listShown().at(-1)).toBe(115);
});

test("the first message of all has nothing before it", async () => {
  draw(<ChatMessageContext cgid="a" messageID={1} recPerPage={3} />);
  await vi.waitFor(() => expect(listShown()).toEqual([1, 100, 101, 102]));
  await expect.element(page.getByText(lang.string("chat.noMoreMessage"))).toBeVisible();
});

test("an error is shown while offline, and the messages can be requested again", async () => {
  isCut = true;
  draw(<ChatMessageContext cgid="a" messageID={108} recPerPage={3} />);
  await expect.element(page.getByText(lang.string("chat.message.getFail"))).toBeVisible();
  isCut = false;
  // Nothing was loaded before the failure, so this starts with the first page again.
  await page.getByRole("button", { name: lang.string("common.rerequest") }).click();
  await vi.waitFor(() => expect(listShown()).toContain(108));
});
