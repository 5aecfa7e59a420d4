/*
 * Measures what ticking the newest message costs in a chat of 100 and in one of 2,000 messages.
 * Both chats are put into the store once. Then tickIn mounts one of them alone in the page, loads
 * its full history, clicks the newest message repeatedly and returns the main thread's work for
 * each click. The two chats take turns over three rounds before their undisturbed costs are
 * compared.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import ChatMessages from "@/views/chats/chat-messages";
import SelectionContext, { MessageChoice } from "@/views/chats/selection-context";
import { readWork, watchMainThread } from "./main-thread";
import { report, undisturbed } from "./ratio";

setDebugLogLevel(0);

/**
 * Ticks alternate between selecting and deselecting, so an even number leaves the message
 * unselected at the end.
 */
const TICKS = 20;
/** Milliseconds until a tick is painted, and until an opened chat has come to rest. */
const BETWEEN = 40;
const SETTLED = 500;

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/**
 * The IDs count up from the given first one, which must leave room for the whole chat: 1000 to
 * 1099 and 5000 to 6999 don't meet. Authors alternate between users 1 and 2.
 */
const said = (cgid: string, count: number, first: number) =>
  Array.from({ length: count }, (_, place) => ({
    ...{ id: first + place, index: place + 1, gid: `${cgid}${place}`, cgid, user: 1 + (place % 2) },
    ...{ type: "normal", contentType: "text", date: 1_760_000_000_000 + place * 100_000 },
    content: `Start **${place}** is down to \`0.8 s\`, see https://example.com/${place}.`,
  }));

/** The work for each tick of the newest message, in a chat that is alone in the page. */
async function tickIn(cgid: string, count: number): Promise<number[]> {
  const page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { display: "flex", width: "700px", height: "500px" });
  const root = createRoot(page);
  // A new choice for each visit, so that no selection is carried over from the chat before.
  const choice = new MessageChoice();
  root.render(
    <SelectionContext value={{ choice }}>
      <ChatMessages gid={cgid} />
    </SelectionContext>,
  );
  // Queries the page again at each call, because the list grows while history is loaded.
  const rows = () => page.querySelectorAll<HTMLElement>(".app-message-bubble[role=checkbox]");
  await vi.waitFor(() => expect(rows().length).toBeGreaterThan(0));
  // Asks just for what is missing: with 40 rows shown of 2,000, that is 1,960 more.
  await chatMessagesListStore.loadMoreList(cgid, count - rows().length);
  await vi.waitFor(() => expect(rows()).toHaveLength(count));
  await wait(SETTLED);
  const newest = [...rows()].at(-1);
  const costs: number[] = [];
  for (let round = 0; round < TICKS; round += 1) {
    const start = await readWork();
    newest?.click();
    await wait(BETWEEN);
    costs.push((await readWork()) - start);
    // Round 0 must select the message, round 1 deselect it, and so on. A click without effect
    // would otherwise pass as a very cheap tick.
    expect(newest?.ariaChecked).toBe(String(round % 2 === 0));
  }
  // The next chat has to be alone in the page, or its ticks would include work for this one.
  root.unmount();
  page.remove();
  return costs;
}

test("selecting a message in a long chat", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
  const chats = { few: said("few", 100, 1000), many: said("many", 2000, 5000) };
  const listed = Object.entries(chats).map(([gid, messages]) => ({
    gid,
    lastReadMessageIndex: messages.length,
    lastMessageInfo: messages.at(-1),
  }));
  list(...listed);
  // Stays out of the database, whose writes would add work beside the ticks.
  chatMessagesStore.store(Object.values(chats).flat(), { putToDatabase: false });
  await watchMainThread();
  const [few, many]: [number[], number[]] = [[], []];
  for (let round = 0; round < 3; round += 1) {
    few.push(...(await tickIn("few", 100)));
    many.push(...(await tickIn("many", 2000)));
  }
  const [base, own] = [undisturbed(few), undisturbed(many)];
  console.log(`a tick: ${base.toFixed(2)} and ${own.toFixed(2)} ms`);
  report("ticking with 2,000 messages against 100", own / base, 1.2);
  await leave();
});
