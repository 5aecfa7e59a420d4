/*
 * Tests FileList in a browser: paging, clicks and keys, and the ways in which callers can change
 * rows. The first two imports are there for their side effects and are evaluated before the
 * component is loaded. The files are numbered from 0, so the expected values can be read from the
 * index.
 */
import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { FileData } from "@/core/files/file-data";
import { initLang } from "@/core/lang";
import FileList from "./file-list";

/**
 * Index 1 gives gid "f1", name "1.txt" and messageID 2. The message IDs differ, so they serve as
 * distinct row keys.
 */
const createFiles = (count: number): FileData[] =>
  Array.from({ length: count }, (_, id) =>
    FileData.create({ gid: `f${id}`, name: `${id}.txt`, size: 1, messageID: id + 1, send: true }),
  );

test("each click adds a page to a long list, and the number of remaining files is shown", async () => {
  await initLang();
  draw(<FileList files={createFiles(45)} />);
  const rows = () => stage.querySelectorAll(".app-file-list-item").length;
  const more = () => stage.querySelector(".growing-list-load-more");
  for (const [shown, left] of [
    [20, "25"],
    [40, "5"],
  ]) {
    // Relies on page sizes of 20. Of 45 files, 20 are shown and 25 are left; after a click it is
    // 40 and 5. The second click shows all 45 and removes the button.
    expect([rows(), more()?.textContent]).toEqual([shown, expect.stringContaining(String(left))]);
    await userEvent.click(more() as Element);
  }
  expect([rows(), more()]).toEqual([45, null]);
});

test("rows can be clicked or pressed with the keyboard, and callers can change or replace them", async () => {
  const press = vi.fn();
  const files = createFiles(3);
  draw(<FileList files={files} onClickItem={press} itemProps={{ className: "mine" }} />);
  await page.getByText("1.txt").click();
  await userEvent.keyboard("{Enter}");
  // The click leaves the focus in the row, so Enter triggers the same file again.
  expect(press.mock.calls.map(([file]) => file)).toEqual([files[1], files[1]]);
  // The class is set on all rows and the query finds the first one, which still has its
  // `data-file` attribute.
  expect(stage.querySelector(".mine")?.getAttribute("data-file")).toBe("f0");
  draw(<FileList files={files} itemRender={({ name }, index) => <p>{`${index}: ${name}`}</p>} />);
  expect(stage.textContent).toBe("0: 0.txt1: 1.txt2: 2.txt");
});
