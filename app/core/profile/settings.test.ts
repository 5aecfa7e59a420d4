import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Settings, type SettingValues } from "./settings";

beforeEach(() => {
  vi.useFakeTimers({ now: 5000 });
});
afterEach(() => {
  vi.useRealTimers();
});

const own = { version: 3, lastChangeTime: 3000, mine: "old", "local.path": "/home" };

/** Returns the settings as they are loaded after a restart. */
const restart = (settings: Settings): Settings =>
  new Settings(JSON.parse(JSON.stringify(settings.plain())));

test.each<[string, SettingValues, SettingValues, SettingValues]>([
  [
    "newer settings from the server replace the stored ones",
    {},
    { lastChangeTime: 9000, theirs: 1 },
    { mine: undefined, theirs: 1, "local.path": "/home", "temp.reply": 7 },
  ],
  [
    "single changes from the server are merged",
    {},
    { theirs: 1 },
    { mine: "old", theirs: 1, "local.path": "/home", "temp.reply": 7 },
  ],
  [
    "settings that are null on the server keep their defaults",
    {},
    { lastChangeTime: 9000, "ui.chat.groups.categories": null },
    { "ui.chat.groups.categories": {} },
  ],
  [
    "unsent changes are kept when newer settings arrive",
    { mine: "new" },
    { lastChangeTime: 9000, mine: "theirs", theirs: 1 },
    { mine: "new", theirs: 1, "local.path": "/home" },
  ],
  [
    "unsent changes are kept when single changes arrive",
    { mine: "new" },
    { mine: "theirs" },
    { mine: "new" },
  ],
  [
    "a reset removes all settings",
    { mine: "new" },
    { reset: true, mine: "theirs" },
    { mine: undefined, "local.path": undefined, "temp.reply": undefined },
  ],
])("%s", (_, changed, copy, expected) => {
  const settings = new Settings(own);
  settings.set("temp.reply", 7);
  settings.set(changed);
  const afterRestart = restart(settings);
  for (const held of [settings, afterRestart]) {
    held.applyServerCopy(copy);
    for (const [key, value] of Object.entries(expected)) {
      const isGone = key.startsWith("temp.") && held === afterRestart;
      expect(held.get<unknown>(key, undefined), key).toEqual(isGone ? undefined : value);
    }
    expect(held.newChanges).toEqual(copy.reset ? {} : changed);
  }
});

test("default values are uploaded, but don't replace settings of the user", () => {
  const key = "ui.chat.groups.categories";
  const completed = { work: { order: 1 } };
  const arranged = { work: { order: 2 } };
  const settings = new Settings(own);
  settings.complete(key, completed);
  expect(settings.newChanges).toEqual({ [key]: completed });
  for (const held of [settings, restart(settings)]) {
    held.applyServerCopy({ [key]: arranged });
    expect(held.get(key)).toEqual(arranged);
    expect(held.newChanges).toEqual({});
  }
  settings.set(key, completed);
  settings.complete(key, { ...completed, home: { order: 3 } });
  settings.applyServerCopy({ [key]: arranged });
  expect(settings.get(key)).toHaveProperty("home");
});

test("a change counts as unsent until the server has the same value", () => {
  const settings = new Settings(own);
  settings.set("mine", "first");
  const upload = settings.prepareUpload(true);
  settings.set("mine", "second");
  upload?.confirm();
  expect(settings.newChanges).toEqual({ mine: "second" });
  settings.prepareUpload(false)?.confirm();
  expect(restart(settings).newChanges).toEqual({});
  settings.set("local.path", "/tmp");
  expect(settings.exportCloud(true)).toBeNull();
});

test("several changes cause one notification and one later upload", () => {
  const settings = new Settings();
  const told = vi.fn();
  const asked = vi.fn();
  settings.onChange = (changes) => told(Object.keys(changes));
  settings.onRequestUpload = (changes) => asked(changes);
  settings.set("user.autoReconnect", true);
  vi.runAllTimers();
  expect(told).not.toHaveBeenCalled();

  const categories = settings.get("ui.chat.groups.categories");
  categories.work = { order: 1 };
  settings.set("ui.chat.groups.categories", categories);
  settings.set("ui.app.onClose", "close");
  vi.advanceTimersByTime(100);
  expect(told).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(5000);
  expect(asked.mock.calls).toEqual([
    [{ "ui.chat.groups.categories": { work: { order: 1 } }, "ui.app.onClose": "close" }],
  ]);
  expect(new Settings().get("ui.chat.groups.categories")).toEqual({});
});

test("the digest belongs to the saved copy, and is the same after a restart", () => {
  const settings = new Settings(own);
  settings.set("another", { deep: [1] });
  vi.runAllTimers();
  const { hash } = settings;
  expect(hash).toMatch(/^[\da-f]{32}$/);
  expect(restart(settings).hash).toBe(hash);
  expect(settings.exportCloud()).toMatchObject({ another: { deep: [1] }, hash });
  expect(settings.exportCloud()).not.toHaveProperty(["local.path"]);
  settings.set("mine", "new");
  expect(settings.hash).not.toBe(hash);
});
