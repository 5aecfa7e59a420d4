import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { mountSmallDisk } from "@tests/small-disk";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

let folder: string;
const paths: Record<string, string> = {};
const app = {
  exit: vi.fn(),
  getAppPath: () => join(process.cwd(), "app"),
  getLocale: vi.fn(() => "en-US"),
  getPath: (name: string) => paths[name],
  setPath: (name: string, path: string) => Object.assign(paths, { [name]: path }),
  whenReady: async () => {},
};
const showMessageBox = vi.fn();
vi.mock("electron", () => ({ app, dialog: { showMessageBox } }));

const { explainFolderTrouble, findFolderTrouble } = await import("./data-folder");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "data-folder-"));
  vi.stubEnv("XDG_RUNTIME_DIR", "");
  vi.spyOn(console, "error").mockReturnValue();
  vi.clearAllMocks();
  Object.assign(paths, { userData: join(folder, "taken"), temp: folder });
  writeFileSync(join(folder, "taken"), "no folder");
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

test("a writable folder is created, and the test leaves no file there", () => {
  const fresh = join(folder, "new", "tavrix");
  expect(findFolderTrouble(fresh)).toBeNull();
  expect(readdirSync(fresh)).toEqual([]);
});

test("a disk with less space than the browser needs counts as full", ({ skip }) => {
  const disk = mountSmallDisk(4);
  if (!disk) return skip("Only root may mount a disk of its own.");
  try {
    disk.fill(16_384);
    expect(findFolderTrouble(disk.folder)).toMatchObject({ code: "ENOSPC" });
    disk.empty();
    expect(findFolderTrouble(disk.folder)).toBeNull();
  } finally {
    disk.remove();
  }
});

test.each([
  // Has to be the first case, because these texts don't come from a language file.
  ["zh-CN", "ENOSPC", "磁盘空间不足，请清理后重试。"],
  ["en-US", "EROFS", "Your data folder can’t be used right now. Try again."],
  ["en-US", "ENOSPC", "The disk is full. Free some space and try again."],
  ["zh-TW", "ENOSPC", "磁碟空間不足，請清出空間後再試一次。"],
])("a message explains why the program can't start: %s, %s", async (locale, code, message) => {
  app.getLocale.mockReturnValue(locale);
  const trouble = findFolderTrouble(join(folder, "taken"));
  expect(trouble).toBeInstanceOf(Error);
  await explainFolderTrouble(Object.assign(new Error(code), { code }));
  const detail = join(folder, "taken");
  expect(showMessageBox).toHaveBeenCalledWith(expect.objectContaining({ message, detail }));
  expect(findFolderTrouble(paths.userData ?? "")).toBeNull();
  expect(app.exit).toHaveBeenCalledWith(1);
});
