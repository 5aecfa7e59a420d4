import "@/platform/testing/bridge";
import "@/style/index.css";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import type { RawValues } from "@/core/db/entity";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import ChatsPage from "@/views/chats";
import { useHashLocation } from "@/views/common/hash-location";
import { report } from "./ratio";

setDebugLogLevel(0);

const FEW = 50;
const MANY = 5000;
const VISITED = 12;
const MESSAGES = 20;
const START = new Date(2026, 2, 11, 9).getTime();

const gidOf = (chat: number): string => `group-${chat}`;

/** The first chats have the newest messages: their rows can be clicked. */
const idOf = (chat: number, index: number): number => (MANY - chat) * 100 + index;

const said = (chat: number, index: number): RawValues => ({
  ...{ id: idOf(chat, index), index, gid: `m${chat}-${index}`, cgid: gidOf(chat), user: 2 },
  ...{ type: "normal", contentType: "plain", date: START + index * 100_000 },
  content: `Message ${index}`,
});

/** The server's list of chats. */
function listChats(count: number): void {
  const chats = Array.from({ length: count }, (_, chat) => ({
    ...{ id: chat + 1, gid: gidOf(chat), name: `Group ${chat}`, lastReadMessageIndex: MESSAGES },
    lastMessageInfo: said(chat, MESSAGES),
  }));
  list(...chats);
}

function Section() {
  const [url] = useHashLocation();
  const [, app, filterType, id] = url.split("/");
  return <ChatsPage className="" match={{ url, params: { app, filterType, id } }} />;
}

const soon = (): Promise<unknown> => new Promise((resolve) => setTimeout(resolve));

/** From the click to the laid out messages. */
async function open(chat: number): Promise<number> {
  const start = performance.now();
  location.hash = `#/chats/recents/${gidOf(chat)}`;
  const bubble = `#chat-view-${gidOf(chat)}:not(.hidden) #message-${idOf(chat, MESSAGES)}`;
  while (!document.querySelector(bubble)?.getBoundingClientRect().height) await soon();
  return performance.now() - start;
}

async function visit(from: number): Promise<number> {
  const times: number[] = [];
  for (let chat = from; chat < from + VISITED; chat++) {
    times.push(await open(chat));
    await new Promise((resolve) => setTimeout(resolve, 150));
  }
  return times.toSorted((a, b) => a - b)[VISITED >> 1] ?? 0;
}

test("opening a chat among 5,000 and among 50", { timeout: 120_000 }, async () => {
  for (const name of ["warn", "error"] as const) vi.spyOn(console, name).mockReturnValue();
  await browser.viewport(1000, 750);
  await initLang();
  await enter();
  listChats(FEW);
  const messages = Array.from({ length: 3 * VISITED * MESSAGES }, (_, place) =>
    said(Math.floor(place / MESSAGES), (place % MESSAGES) + 1),
  );
  chatMessagesStore.store(messages, { putToDatabase: false });
  const page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { position: "fixed", inset: "0" });
  const root = createRoot(page);
  root.render(<Section />);
  await vi.waitFor(() => expect(page.querySelector(".app-menu-chat-item")).not.toBeNull());
  await visit(0);
  const few = await visit(VISITED);
  const fewAgain = await visit(VISITED);
  listChats(MANY);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  const many = await visit(2 * VISITED);
  const manyAgain = await visit(2 * VISITED);
  console.log(`new ${few.toFixed()} → ${many.toFixed()} ms`);
  console.log(`visited ${fewAgain.toFixed()} → ${manyAgain.toFixed()} ms`);
  report("a chat opened for the first time", many / few, 1.2);
  report("a chat opened again", manyAgain / fewAgain, 1.2);
  root.unmount();
  page.remove();
  await leave();
});
