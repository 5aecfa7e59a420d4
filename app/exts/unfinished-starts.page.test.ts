import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { createExtension } from "./extension";
import { triggerExtensionChange } from "./exts";
import { setExtensionEnabled } from "./manager";
import { startExtension } from "./start-extensions";
import { connectTestRuntime } from "./testing/runtime";

const readNote = () => JSON.parse(localStorage.getItem("EXTENSIONS::starting") ?? "{}");

test("a package whose start hung twice stays off until it is enabled or updated", async () => {
  vi.spyOn(console, "log").mockReturnValue();
  const notes: unknown[] = [];
  const run = () => {
    notes.push(readNote());
    return {};
  };
  connectTestRuntime({ "/main.js": run });
  localStorage.setItem(
    "EXTENSIONS::starting",
    '{"stuck":"1","updated":"1","company":"a1","again":"1?"}',
  );

  const create = (name: string, version: string, more = {}, data = {}) =>
    createExtension(
      { name, version, type: "plugin", main: "/main.js", hot: true, ...more },
      { localPath: "/", ...data },
    );
  const stuck = create("stuck", "1");
  const updated = create("updated", "2");
  const company = create("company", "1", { md5: "a1" }, { remote: true, remoteLoaded: true });
  const all = [stuck, updated, company, create("again", "1")];
  triggerExtensionChange(all, "add");
  for (const extension of all) await startExtension(extension);
  const off = { stuck: "1", company: "a1" };
  expect(notes).toEqual([
    { ...off, updated: "2?", again: "1?" },
    // If the window hung now, only this package would stay off.
    { ...off, again: "1" },
  ]);
  await vi.waitFor(() => expect(readNote()).toEqual(off), 10_000);

  setExtensionEnabled(stuck);
  await vi.waitFor(() => expect(notes).toHaveLength(3));
  await vi.waitFor(() => expect(readNote()).toEqual({ company: "a1" }), 10_000);
  expect([stuck.disabled, company.disabled]).toEqual([false, true]);
});
