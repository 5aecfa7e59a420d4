import "@/platform/testing/bridge";
import { beforeAll, expect, test, vi } from "vitest";
import { createExtension, ThemeExtension } from "@/exts/extension";
import { triggerExtensionChange } from "@/exts/exts";
import { isDarkPage } from "@/utils/dark-page";
import { getStoreItem, setStoreItem } from "@/utils/store";
import { getCurrentTheme, initThemes, isCurrentTheme, searchThemes, setCurrentTheme } from ".";

const STORE_KEY = "EXTENSIONS::theme.current";
const { body } = document;
const at = (path: string) => new URL(path, location.origin).href;
const night = at("/dev-server/packages/night/night.css");
const paper = at("/dev-server/packages/paper/paper.css");

function createPackage(name: string, themes: readonly object[], data: object = {}) {
  const extension = createExtension({ name, type: "theme", version: "1", themes }, data);
  if (!(extension instanceof ThemeExtension)) throw new Error("It has no themes.");
  return extension;
}

function add(name: string, themes: readonly object[], data?: object) {
  const extension = createPackage(name, themes, data);
  triggerExtensionChange(extension, "upsert");
  return extension;
}

const spineColour = () => getComputedStyle(body).getPropertyValue("--surface-spine");
const [lightSpine, darkSpine] = ["#1a363f", "#0c2a34"];
const [nightSpine, paperSpine] = ["#06161c", "#3b2a38"];
const expectSpine = (colour: string) => expect.poll(spineColour).toBe(colour);

/** Chooses a theme as people do. */
const choose = (extension: ThemeExtension, name: string) =>
  setCurrentTheme(extension.getTheme(name));

const own = { name: "red", style: at("/build-in/brevalon-themes/own-colours.css"), scheme: "auto" };
let others: ThemeExtension;

beforeAll(() => {
  const link = document.createElement("link");
  link.id = "theme";
  link.rel = "stylesheet";
  link.href = at("/app/style/tokens.css");
  document.head.append(link);
  others = add("others", [
    { name: "night", style: night, scheme: "dark" },
    { name: "paper", style: paper, inject: "override" },
    { name: "empty" },
    { name: "lost", style: at("/nowhere/lost.css"), inject: "override", scheme: "dark" },
  ]);
});

test("a theme from the server is shown once its package is there, and while it stays", async () => {
  const themes = [{ name: "night", style: night, scheme: "dark" }];
  setStoreItem(STORE_KEY, { extension: "company", name: "night" });
  const stop = initThemes();
  expect(getCurrentTheme()).toBeUndefined();
  expect(isCurrentTheme("red")).toBe(true);
  add("brevalon-themes", [own]);
  await expect.poll(() => body.dataset.theme).toBe("brevalon-themes:red");

  add("company", themes, { remote: true });
  add("company", themes, { remote: true, remoteLoaded: true });
  await expectSpine(nightSpine);
  expect(isCurrentTheme("company:night")).toBe(true);
  triggerExtensionChange(createPackage("company", themes, { remote: true }), "remove");
  await expectSpine(lightSpine);
  expect(getStoreItem(STORE_KEY)).toEqual({ extension: "company", name: "night" });
  stop();
});

test.each([
  { desktop: "a light desktop", isDark: false },
  { desktop: "a dark desktop", isDark: true },
])("themes follow each other without a trace on $desktop", async ({ isDark }) => {
  body.classList.toggle("os-dark-mode", isDark);
  setCurrentTheme();
  const ownSpine = isDark ? darkSpine : lightSpine;
  await expectSpine(ownSpine);

  choose(others, "night");
  await expectSpine(nightSpine);
  expect(isDarkPage()).toBe(true);

  choose(others, "paper");
  await expectSpine(paperSpine);
  expect(isDarkPage()).toBe(false);
  expect(document.getElementById("appendTheme")).toBeNull();

  choose(others, "night");
  // Its few values lie over the client's own ones.
  await expect.poll(() => getComputedStyle(body).getPropertyValue("--accent")).toBe("#1b7690");
  await expectSpine(nightSpine);

  setCurrentTheme(null);
  await expectSpine(ownSpine);
  expect(isDarkPage()).toBe(isDark);
  expect(getStoreItem(STORE_KEY)).toBeUndefined();
  await expect.poll(() => document.querySelectorAll("#theme").length).toBe(1);
  await expect.poll(() => body.classList.contains("theme-changing")).toBe(false);
});

test("after quick changes, the last one counts", async () => {
  for (const name of ["paper", "lost", "night", "paper"]) choose(others, name);
  await expectSpine(paperSpine);
  await expect.poll(() => document.querySelectorAll("#theme").length).toBe(1);
  expect(document.querySelector(".messager")).toBeNull();
});

test("the window has its own colours while a theme has none", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  body.classList.remove("os-dark-mode");
  choose(others, "paper");
  await expectSpine(paperSpine);
  expect(choose(others, "empty")).toBe("THEME_WITHOUT_CSS_FILE");
  await expectSpine(lightSpine);
  expect(isCurrentTheme("others:empty")).toBe(true);

  choose(others, "paper");
  await expectSpine(paperSpine);
  expect(choose(others, "lost")).toBeUndefined();
  await expectSpine(lightSpine);
  await expect
    .poll(() => document.querySelector(".messager.danger")?.textContent)
    .toBe("THEME_NOT_LOADED");
  expect(others.getError("theme")).toContain("lost.css");
  expect(isDarkPage()).toBe(false);
});

test("a search finds themes of enabled packages, best ones first", () => {
  const group = (text: string) =>
    searchThemes(text).map(({ name, themes }) => [name, themes.map((theme) => theme.name)]);
  add("moon", [{ name: "late night" }, { name: "night" }, { name: "noon" }]);
  expect(group(" Night ")).toEqual([
    ["moon", ["night", "late night"]],
    ["others", ["night"]],
  ]);
  others.disabled = true;
  expect(group("night")).toEqual([["moon", ["night", "late night"]]]);
  expect(group(" ")).toEqual([]);
});
