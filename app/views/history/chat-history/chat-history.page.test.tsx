import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { chatMessagesStore, createMessage } from "@/core/im/chat-messages-store";
import type { ChatMessagePage, FetchPageOptions } from "@/core/im/chat-messages-store/paging";
import { enter, leave, list, push } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import "@/style/index.css";
import { setDebugLogLevel } from "@/utils/debug";
import { scrollIntoView } from "@/utils/html-helper";
import ChatHistory from ".";

setDebugLogLevel(0);

interface Question {
  readonly cgid: string;
  readonly options: FetchPageOptions;
  readonly answer: (page: ChatMessagePage) => void;
  readonly fail: () => void;
}
const questions: Question[] = [];

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  questions.length = 0;
  vi.spyOn(chatMessagesStore, "fetchChatMessagesByPage").mockImplementation(
    (cgid, options = {}) =>
      new Promise((answer, reject) => {
        questions.push({ cgid, options, answer, fail: () => reject(new Error("No line.")) });
      }),
  );
  await initLang();
  await enter();
  list({ gid: "a" }, { gid: "aa" });
});
afterEach(async () => {
  vi.restoreAllMocks();
  Reflect.deleteProperty(window, "ontouchstart");
  await leave();
});

/** Creates one of three pages with one message each. */
function createPage(cgid: string, pageID: number): ChatMessagePage {
  const pager = { recPerPage: 1, recTotal: 3, pageTotal: 3 };
  const about = { id: pageID, gid: `${cgid}${pageID}`, cgid, user: 2, contentType: "plain" };
  return {
    ids: [pageID],
    list: [createMessage({ ...about, content: `${cgid} says ${pageID}` })],
    pager: { ...pager, pageID },
    prevPager: pageID > 1 ? { ...pager, pageID: pageID - 1 } : null,
    nextPager: pageID < 3 ? { ...pager, pageID: pageID + 1 } : null,
  };
}

async function findQuestion(place: number): Promise<Question> {
  return vi.waitFor(() => {
    const question = questions[place];
    if (!question) throw new Error(`There is no question ${place}.`);
    return question;
  });
}

test("late results for another chat whose gid is a part of this one are ignored", async () => {
  draw(<ChatHistory cgid="aa" />);
  const late = await findQuestion(0);
  draw(<ChatHistory cgid="a" />);
  const current = await findQuestion(1);
  expect([current.cgid, current.options.pager]).toEqual(["a", undefined]);
  current.answer(createPage("a", 3));
  await expect.element(page.getByText("a says 3")).toBeVisible();
  late.answer(createPage("aa", 3));
  await new Promise(requestAnimationFrame);
  expect(stage.textContent).not.toContain("aa says");
});

test("if a page can't be loaded, the user can go back or retry", async () => {
  draw(<ChatHistory cgid="a" />);
  (await findQuestion(0)).answer(createPage("a", 3));
  const press = (name: string) => page.getByRole("button", { name }).click();
  await press(lang.string("pager.prev"));
  (await findQuestion(1)).fail();
  await expect.element(page.getByText(lang.string("chat.message.getFail"))).toBeVisible();
  expect(stage.querySelector(".pager-number")?.textContent).toBe("2 / 3");
  await press(lang.string("common.rerequest"));
  (await findQuestion(2)).fail();
  await press(lang.string("pager.next"));
  (await findQuestion(3)).answer(createPage("a", 3));
  await expect.element(page.getByText("a says 3")).toBeVisible();
});

test("an empty chat isn't shown as a failure", async () => {
  draw(<ChatHistory cgid="a" />);
  const pager = { recPerPage: 20, recTotal: 0, pageTotal: 0, pageID: 1 };
  (await findQuestion(0)).answer({ list: [], pager, prevPager: null, nextPager: null });
  await expect.element(page.getByText(lang.string("chats.history.noMessages"))).toBeVisible();
});

test("on a touch screen, a new message doesn't move the text that is being read", async () => {
  Object.assign(window, { ontouchstart: null });
  const say = (id: number) => ({ id, index: id, gid: `a${id}`, cgid: "a", content: `No. ${id}` });
  const answer = async (place: number, from: number, to: number) => {
    const ids = Array.from({ length: to - from + 1 }, (_, index) => from + index);
    const pager = { recPerPage: 40, recTotal: to, pageTotal: 1, pageID: 1 };
    const messages = ids.map((id) => createMessage(say(id)));
    const ends = { range: [from, to], prevPager: null, nextPager: null } as const;
    (await findQuestion(place)).answer({ list: messages, pager, ...ends });
    return vi.waitFor(() => page.getByText(`No. ${to}`, { exact: true }).element());
  };
  const wait = () => new Promise((resolve) => setTimeout(resolve, 100));
  list({ gid: "a", lastMessageInfo: say(40) });
  draw(<ChatHistory cgid="a" className="dock column" />);
  await answer(0, 1, 40);
  const read = page.getByText("No. 20", { exact: true }).element();
  scrollIntoView(read);
  await wait();
  const { top } = read.getBoundingClientRect();
  expect(top).toBeLessThan(stage.getBoundingClientRect().bottom);

  push("messageSend", [say(41)]);
  await answer(1, 41, 41);
  await wait();
  expect(read.getBoundingClientRect().top).toBeCloseTo(top);
});
