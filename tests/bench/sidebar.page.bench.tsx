import "@/platform/testing/bridge";
import "@/style/index.css";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { beforeEach, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import { enter, getChat, list, ME } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import type { User } from "@/core/profile/user";
import { setDebugLogLevel } from "@/utils/debug";
import ChatSidebar from "@/views/chats/chat-sidebar";
import ChatView from "@/views/chats/chat-view";
import { readWork, watchMainThread } from "./main-thread";
import { report, undisturbed } from "./ratio";

setDebugLogLevel(0);

const STATUSES = ["online", "busy", "away", "offline"];
const createPeople = (count: number) =>
  Array.from({ length: count }, (_, place) => ({
    ...{ id: place + 10, account: `p${place}`, realname: `Person ${place}` },
    status: STATUSES[place % STATUSES.length],
  }));

let user: User;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  await browser.viewport(1000, 750);
  await initLang();
  user = await enter();
});

function mount(): { page: HTMLElement; root: ReturnType<typeof createRoot>; remove: () => void } {
  const page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { position: "fixed", inset: "0" });
  const root = createRoot(page);
  return {
    page,
    root,
    remove() {
      root.unmount();
      page.remove();
    },
  };
}

/** Time until the first members are laid out. */
function openMembers(gid: string): number {
  const { page, root, remove } = mount();
  const start = performance.now();
  flushSync(() => root.render(<ChatSidebar chat={getChat(gid)} />));
  const row = page.querySelector(".app-member-list-item");
  const height = row?.getBoundingClientRect().height;
  const time = performance.now() - start;
  expect(height).toBeGreaterThan(0);
  remove();
  return time;
}

test("the first members of a large group", () => {
  const people = createPeople(5000);
  membersStore.store(people, { putToDatabase: false });
  const idsOf = (count: number) => [ME, ...people.slice(0, count).map(({ id }) => id)];
  list({ gid: "small", members: idsOf(50) }, { gid: "large", members: idsOf(5000) });
  const [small, large]: [number[], number[]] = [[], []];
  for (let round = 0; round < 40; round += 1) {
    small.push(openMembers("small"));
    large.push(openMembers("large"));
  }
  const [base, own] = [undisturbed(small), undisturbed(large)];
  console.log(`members: ${base.toFixed(1)} and ${own.toFixed(1)} ms`);
  report("members of a group of 5,000 against one of 50", own / base, 1.5);
});

const CHATS = 12;
const CHANGES = 15;
/** Members are told of after a pause, in milliseconds. */
const TOLD = 700;

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** The work for each new status of a colleague who is in all chats. */
async function changeStatus(count: number): Promise<number[]> {
  const { page, root, remove } = mount();
  const gids = Array.from({ length: count }, (_, place) => `g${place}`);
  // As people open them: one after the other.
  for (const active of gids) {
    const opened = gids.slice(0, gids.indexOf(active) + 1);
    root.render(opened.map((gid) => <ChatView key={gid} chatGid={gid} hidden={gid !== active} />));
    await vi.waitFor(() =>
      expect(page.querySelectorAll(".app-chat-sidebar")).toHaveLength(opened.length),
    );
  }
  await wait(1000);
  const costs: number[] = [];
  for (let change = 0; change < CHANGES; change += 1) {
    const start = await readWork();
    membersStore.updateKnown({ id: 10, status: change % 2 ? "busy" : "away" });
    await wait(TOLD);
    costs.push((await readWork()) - start);
  }
  remove();
  return costs;
}

test("a changed status while many chats are cached", async () => {
  const people = createPeople(100);
  membersStore.store(people, { putToDatabase: false });
  const members = [ME, ...people.map(({ id }) => id)];
  list(...Array.from({ length: CHATS }, (_, place) => ({ gid: `g${place}`, members })));
  for (let place = 0; place < CHATS; place += 1) user.config.setChatSidebarShow(`g${place}`, true);
  await watchMainThread();
  const [one, many]: [number[], number[]] = [[], []];
  for (let round = 0; round < 2; round += 1) {
    one.push(...(await changeStatus(1)));
    many.push(...(await changeStatus(CHATS)));
  }
  const [base, own] = [undisturbed(one), undisturbed(many)];
  console.log(`a new status: ${base.toFixed(2)} and ${own.toFixed(2)} ms`);
  report("a new status with twelve open sidebars against one", own / base, 1.2);
});
