/*
 * Draws the files view in a browser page and compares it with messages that the tests store
 * themselves. A file exists here because a message carries it: carry builds the message, save
 * stores and flushes it, and the view has to follow by itself, so what depends on a change is
 * waited for. Rows are recognised by data-file, which holds the gid from the message's content.
 * The chat listed before the tests has the gid that the messages name as their chat.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "@/components/context-menu";
import type { RawValues } from "@/core/db/entity";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import AppFiles, { type AppFilesProps } from ".";

setDebugLogLevel(0);

/**
 * The file's gid is "f" and the id, the message's is "m" and the id, so carry(2, "a.png") gives
 * the row f2. A higher id also means a later date, which puts the file above the others.
 */
const carry = (id: number, name: string, deleted = false) => ({
  ...{ id, index: id, cgid: "a", contentType: "file", user: 2, gid: `m${id}`, date: id * 1e9 },
  content: JSON.stringify({ id, gid: `f${id}`, name, size: 1, send: true }),
  deleted,
});

const save = async (...messages: readonly RawValues[]): Promise<void> => {
  chatMessagesStore.store(messages);
  await chatMessagesStore.unsaved.flush();
};

const rows = () => [...stage.querySelectorAll<HTMLElement>("[data-file]")];
const shows = (text: string) => vi.waitFor(() => expect(stage.textContent).toContain(text));
const box = () => stage.querySelector<HTMLElement>(".app-files-list") as HTMLElement;

beforeEach(async () => {
  await initLang();
  await enter();
  list({ gid: "a" });
});
afterEach(() => {
  vi.restoreAllMocks();
  return leave();
});

const open = (app: AppFilesProps["app"] = {}) => draw(<AppFiles app={app} />);

test("the rows that somebody reads stay in place while files arrive and go", async () => {
  await save(...Array.from({ length: 250 }, (_, id) => carry(id + 1, `${id + 1}.txt`)));
  open();
  await shows("共找到 250 个文件，显示了 200 个，还有 50 个没有显示。");
  await userEvent.click(stage.querySelector(".growing-list-load-more") as Element);
  expect(rows()).toHaveLength(40);
  // The top, a place in between and the end: the browser cuts the last value down to the largest
  // possible offset.
  for (const position of [0, 333, Number.MAX_SAFE_INTEGER]) {
    box().scrollTop = position;
    const middle = box().getBoundingClientRect().top + 100;
    const read = rows().find((row) => row.getBoundingClientRect().bottom > middle) as HTMLElement;
    const { top } = read.getBoundingClientRect();
    // One more row is drawn after each new file, so the ids are 1040, 1041 and 1042. The last of
    // them is deleted below, which leaves 250 + 3 - 1 = 252 files.
    const id = 1000 + rows().length;
    await save(carry(id, "new.txt"));
    await vi.waitFor(() => expect(rows()[0]?.dataset.file).toBe(`f${id}`));
    // Being connected proves that the element itself has survived, and not that an equal row was
    // drawn in its place.
    expect([read.isConnected, read.getBoundingClientRect().top]).toEqual([true, top]);
  }
  await page.getByRole("button", { name: "+3" }).click();
  await vi.waitFor(() => expect(stage.textContent).not.toContain("+3"));
  expect(box().scrollTop).toBe(0);
  await save(carry(1042, "new.txt", true));
  await shows("252");
});

test("the newest question counts, and the type is kept for the next time", async () => {
  await save(carry(1, "a.PDF"), carry(2, "a.png"), carry(3, "b.pdf"));
  const app: AppFilesProps["app"] = { params: { type: "image" } };
  open(app);
  await vi.waitFor(() => expect(rows().map(({ dataset }) => dataset.file)).toEqual(["f2"]));
  // Goes from image to doc, back, and to doc again, then types into the search box. Of the two PDF
  // files, only a.PDF has the letter in its name.
  await userEvent.keyboard("{Tab}{ArrowLeft}{ArrowRight}{ArrowLeft}{Tab}a");
  await shows("共 1 个文件");
  await vi.waitFor(() => expect(rows().map(({ dataset }) => dataset.file)).toEqual(["f1"]));
  expect(app.params).toEqual({ type: "doc" });

  // As after a link to another type.
  app.params = { type: "image" };
  open(app);
  await vi.waitFor(() => expect(rows().map(({ dataset }) => dataset.file)).toEqual(["f2"]));
});

test("a hidden list rests, and shows what has changed when somebody comes back", async () => {
  await save(carry(1, "1.txt"));
  const drawBoth = (visibility: "hidden" | "visible") =>
    draw(
      <>
        <div style={{ visibility }}>
          <AppFiles app={{}} />
        </div>
        <AppFiles app={{}} />
      </>,
    );
  const counts = () =>
    [...stage.querySelectorAll(".app-files")].map(
      (view) => view.querySelectorAll("[data-file]").length,
    );
  const show = (...expected: number[]) => vi.waitFor(() => expect(counts()).toEqual(expected));
  drawBoth("visible");
  await show(1, 1);
  drawBoth("hidden");
  await save(carry(2, "2.txt"));
  // The second list proves that the change has arrived, so the 1 of the hidden list isn't just a
  // late answer.
  await show(1, 2);
  drawBoth("visible");
  await show(2, 2);
});

test("a right click offers what can be done with the file", async () => {
  await save(carry(1, "1.txt"));
  open();
  await page.getByText("1.txt").click({ button: "right" });
  await expect.element(page.getByRole("menuitem", { name: "下载" })).toBeVisible();
});

test("a failure is reported, and the files can be read again", async () => {
  await save(carry(1, "1.txt"));
  for (const level of ["error", "warn"] as const) {
    vi.spyOn(console, level).mockImplementation(() => {});
  }
  // Replaced after the save and before the drawing, so that the view's first read is what fails.
  vi.spyOn(IDBIndex.prototype, "openCursor").mockImplementation(() => {
    throw new Error("The disk is gone.");
  });
  open();
  const again = page.getByRole("button", { name: "重新加载" });
  await expect.element(again).toBeVisible();
  vi.restoreAllMocks();
  // The toast covers the button in this small page.
  again.element().dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await vi.waitFor(() => expect(rows()).toHaveLength(1));
});
