import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { files } from "./files";

let folder: string;
const at = (...names: string[]): string => join(folder, ...names);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "fs-helper-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/** Both forms of a helper behave alike, so every case runs with each. */
const forms = [
  ["promise", files],
  [
    "blocking",
    {
      outputJson: async (path: string, data: unknown) => files.outputJsonSync(path, data),
      readJson: async (path: string) => files.readJsonSync(path),
      emptyDir: async (path: string) => files.emptyDirSync(path),
      copy: async (from: string, to: string) => files.copySync(from, to),
      remove: async (path: string) => files.removeSync(path),
    },
  ],
] as const;

describe.each(forms)(
  "file functions, %s",
  (_, { outputJson, readJson, emptyDir, copy, remove }) => {
    test("write JSON to a new folder, and copy, empty and remove the folder", async () => {
      await outputJson(at("a", "b", "settings.json"), { size: 3 });
      await copy(at("a"), at("copy", "of a"));
      expect(await readJson(at("copy", "of a", "b", "settings.json"))).toEqual({ size: 3 });
      await emptyDir(at("a"));
      expect(readdirSync(at("a"))).toEqual([]);
      await remove(at("copy"));
      await remove(at("copy"));
      expect(readdirSync(folder)).toEqual(["a"]);
    });

    test("a failed write keeps the old settings and leaves no other files", async () => {
      await outputJson(at("settings.json"), { size: 3 });
      const circle: Record<string, unknown> = {};
      circle.self = circle;
      await expect(outputJson(at("settings.json"), circle)).rejects.toThrow();
      mkdirSync(at("folder", "full"), { recursive: true });
      await expect(outputJson(at("folder"), {})).rejects.toThrow();
      expect(await readJson(at("settings.json"))).toEqual({ size: 3 });
      expect(readdirSync(folder).sort()).toEqual(["folder", "settings.json"]);
    });

    test("a folder can't be copied into itself", async () => {
      mkdirSync(at("a"));
      await expect(copy(at("a"), at("a", "b", "c"))).rejects.toThrow("into itself");
      expect(existsSync(at("a", "b"))).toBe(false);
    });
  },
);

test("invalid JSON is read as null unless errors are requested", async () => {
  writeFileSync(at("empty.json"), "");
  expect(files.readJsonSync(at("empty.json"), { throws: true })).toBeNull();
  expect(await files.readJson(at("empty.json"))).toBeNull();
  await expect(files.readJson(at("empty.json"), { throws: true })).rejects.toThrow();
  expect(files.readJsonSync(at("missing.json"))).toBeNull();
  expect(() => files.readJsonSync(at("missing.json"), { throws: true })).toThrow("ENOENT");
});

test("a settings file with a byte order mark can be read", async () => {
  writeFileSync(at("config.json"), '\uFEFF{"size":3}');
  expect(await files.readJson(at("config.json"))).toEqual({ size: 3 });
  expect(files.readJsonSync(at("config.json"))).toEqual({ size: 3 });
});
