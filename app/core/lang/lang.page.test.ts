import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { events } from "@/core/events";
import {
  describeDateFromNow,
  getMediaPath,
  getShortTextOfDate,
  getStringFromObject,
  initLang,
  lang,
  loadLanguage,
} from ".";

const files: Record<string, unknown> = {};
const told = vi.fn();

beforeEach(async () => {
  told.mockClear();
  const services: Record<string, (...args: never[]) => unknown> = {
    "language.loadLangData": async (name: string) => files[name],
    "language.handleLangChange": told,
    "language.getPlatformLangName": () => "en",
  };
  vi.stubGlobal("$platform", {
    has: (path: string) => path in services,
    call: (path: string, ...args: never[]) => services[path]?.(...args),
  });
  files.en = { "common.cancel": "Cancel", "common.notification": "Notices", "common.confirm": 1 };
  await loadLanguage("zh-cn");
  localStorage.clear();
});

afterEach(() => vi.unstubAllGlobals());

test("texts of a language override the built-in ones, and the configuration overrides both", async () => {
  const heard = vi.fn();
  const id = events.on("lang.change", heard);
  await initLang();
  expect(lang.name).toBe("en");
  expect(lang.string("common.cancel")).toBe("Cancel");
  expect(lang.string("common.confirm")).toBe("确定");
  expect(lang.string("common.notification")).toBe("Notifications(Legacy)");
  expect(localStorage.getItem("LANG_NAME")).toBe("en");
  await loadLanguage("en");
  expect(heard.mock.calls).toEqual([[lang]]);
  expect(told).toHaveBeenCalledWith("en", expect.objectContaining({ "common.cancel": "Cancel" }));
  events.off(id);
});

test.each(["ja", '{"a":', "tlh"])(
  "the saved language is used if it is available: %s",
  async (saved) => {
    localStorage.setItem("LANG_NAME", saved);
    await initLang();
    expect(lang.name).toBe(saved === "ja" ? "ja" : "en");
  },
);

test("of two simultaneous changes of language, the last one is applied", async () => {
  let finish = (_: unknown) => {};
  files.ja = new Promise((resolve) => {
    finish = resolve;
  });
  const slow = loadLanguage("ja");
  await loadLanguage("en");
  finish({});
  await slow;
  expect(lang.name).toBe("en");
});

test("a language that can't be loaded changes nothing", async () => {
  files.vi = Promise.reject(new Error("no file"));
  await expect(loadLanguage("vi")).rejects.toThrow("no file");
  expect([lang.name, localStorage.getItem("LANG_NAME")]).toEqual(["zh-cn", null]);
  await expect(loadLanguage("")).rejects.toThrow("Must provide the langName.");
});

test("the language can be changed even if the storage is full", async () => {
  const fail = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("full", "QuotaExceededError");
  });
  await loadLanguage("en");
  fail.mockRestore();
  expect(lang.name).toBe("en");
});

const now = new Date(2024, 0, 15, 12, 0);
const ago = (minutes: number) => new Date(now.getTime() - minutes * 60_000);
const DAY = 24 * 60;

test.each([
  ["90 seconds", ago(1.5), "刚刚", "11:58"],
  ["an hour ahead", ago(-60), "刚刚", "13:00"],
  ["59.5 minutes", ago(59.5), "59分钟前", "11:00"],
  ["the same day", ago(61), "10:59", "10:59"],
  ["the day before", ago(DAY), "昨天", "昨天 12:00"],
  ["the week before", ago(7 * DAY), "1月8日", "01-08 12:00"],
  ["the year before", ago(20 * DAY), "12月26日", "2023-12-26 12:00"],
  ["microseconds", now.getTime() * 1000 - 3 * 3.6e9, "09:00", undefined],
])("dates as text: %s", (_, date, described, short) => {
  expect(describeDateFromNow(date, now)).toBe(described);
  if (short) expect(getShortTextOfDate(date, now)).toBe(short);
});

test("languages that write the day first also do so in short dates", async () => {
  files.en = { "time.format.month": "d/M" };
  await loadLanguage("en");
  expect(getShortTextOfDate(ago(7 * DAY), now)).toBe("8/1 12:00");
});

test(`"yesterday" isn't formatted as a date pattern, although some translations contain its letters`, async () => {
  files.en = { "time.yesterday": "Yesterday" };
  await loadLanguage("en");
  expect(getShortTextOfDate(ago(DAY), now)).toBe("Yesterday 12:00");
});

test.each([
  [{ en: "A", "zh-cn": "B" }, "B"],
  [{ ja: "C" }, "C"],
  [{ en: "A", default: "D" }, "D"],
  ["text", "text"],
  [null, "x"],
  [{}, "x"],
])("the value of %j in the current language", (value, text) => {
  expect(getStringFromObject(value, "x")).toBe(text);
});

test("error messages are in the current language", () => {
  expect(lang.error("USER_INVALID")).toBe("用户信息不可用。");
  expect(lang.error({ code: "HTTP_ETIMEDOUT", extras: { url: "a.example" } })).toContain(
    "a.example",
  );
  expect(lang.error({ code: "NEW_CODE", message: "broken" })).toBe("broken[NEW_CODE]");
  const extras = { reason: "The licence has ended." };
  expect(lang.error({ code: "HTTP_DATA_ERROR", extras })).toBe(extras.reason);
  expect(lang.error(null)).toBe("<Unknown Error>");
  expect(getMediaPath("logo")).toBe("media/img/logo.png");
});
