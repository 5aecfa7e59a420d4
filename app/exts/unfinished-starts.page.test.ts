import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { createExtension } from "./extension";
import { triggerExtensionChange } from "./exts";
import { setExtensionEnabled } from "./manager";
import { connectTestRuntime } from "./testing/runtime";

const readNote = () => JSON.parse(localStorage.getItem("EXTENSIONS::starting") ?? "{}");

test("a package that has never finished its start stays off until it is enabled or updated", async () => {
  vi.spyOn(console, "log").mockReturnValue();
  const notes: unknown[] = [];
  const run = () => {
    notes.push(readNote());
    return {};
  };
  connectTestRuntime({ "/main.js": run });
  localStorage.setItem("EXTENSIONS::starting", '{"stuck":"1","updated":"1","company":"a1"}');

  const create = (name: string, version: string, more = {}, data = {}) =>
    createExtension(
      { name, version, type: "plugin", main: "/main.js", hot: true, ...more },
      { localPath: "/", ...data },
    );
  const stuck = create("stuck", "1");
  const updated = create("updated", "2");
  const company = create("company", "1", { md5: "a1" }, { remote: true, remoteLoaded: true });
  const all = [stuck, updated, company];
  triggerExtensionChange(all, "add");
  expect(all.map((extension) => extension.hotAttach())).toEqual([false, true, false]);
  // The note is there while the code runs, and then gone.
  expect(notes).toEqual([{ stuck: "1", updated: "2", company: "a1" }]);
  expect(readNote()).toEqual({ stuck: "1", company: "a1" });

  setExtensionEnabled(stuck);
  await vi.waitFor(() => expect(notes).toHaveLength(2));
  expect(readNote()).toEqual({ company: "a1" });
  expect([stuck.disabled, company.disabled]).toEqual([false, true]);
});
