/*
 * Checks how local pages of extensions are recognised, what they can load, when a link leaves them
 * and which views get system access. The cases run against real folders, manifests and symbolic
 * links in a temporary directory, which is removed at the end.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import type { OnBeforeRequestListenerDetails, WebPreferences } from "electron";
import { afterAll, expect, test, vi } from "vitest";

/**
 * Replaces the session's request hook, so that preparing a page can register a listener without
 * Electron.
 */
const webRequest = { onBeforeRequest: vi.fn() };
vi.mock("electron", () => ({
  app: { getAppPath: () => "/opt/tavrix" },
  session: { fromPartition: () => ({ webRequest }) },
}));

const { findPackageFolder, leavesPackage, mayLoad } = await import("./package-pages");
const { prepareEmbeddedPage } = await import("./embedded-pages");

const root = mkdtempSync(join(tmpdir(), "tavrix-packages-"));
afterAll(() => rmSync(root, { recursive: true }));

/**
 * Covers an entry page nested under "vext", one at the top level, one on the web and none at all.
 * The cases below expect only the first two to count as extensions with local pages.
 */
const manifests = {
  notes: { vext: { webViewUrl: "pages/index.html" } },
  clock: { webViewUrl: "index.html" },
  board: { webViewUrl: "https://board.example/" },
  theme: { type: "theme" },
};
for (const [name, manifest] of Object.entries(manifests)) {
  mkdirSync(join(root, name, "pages"), { recursive: true });
  writeFileSync(join(root, name, "package.json"), JSON.stringify(manifest));
  writeFileSync(join(root, name, "pages", "index.html"), "");
}
// Lies beside the extension folders, so no extension owns it.
writeFileSync(join(root, "secret"), "");
// Gives "notes" a way out: "notes/out/secret" looks like a file of the extension but leads to the
// one outside.
symlinkSync(root, join(root, "notes", "out"));
// Developers often link their folders.
symlinkSync(join(root, "notes"), join(root, "linked"));

const address = (path: string) => `${pathToFileURL(root).href}/${path}`;

test.each([
  ["notes/pages/index.html?a#b", "notes"],
  ["clock/other.html", "clock"],
  ["board/pages/index.html", null],
  ["theme/pages/index.html", null],
  ["secret", null],
  ["notes/..%2Fsecret", null],
])("the extension that the address %s belongs to: %s", (path, name) => {
  // A null name stays null, otherwise it becomes the full folder path.
  expect(findPackageFolder(address(path))).toBe(name && join(root, name));
});

type Kind = OnBeforeRequestListenerDetails["resourceType"];

// Web addresses are expected to load as data but not as a page or frame. A missing file inside the
// folder is allowed, whereas a path that leaves the folder through a link or ".." isn't.
test.each<[string, string, Kind, boolean]>([
  ["notes", address("notes/pages/index.html"), "mainFrame", true],
  ["notes", address("notes/missing.png"), "image", true],
  ["linked", address("linked/package.json"), "xhr", true],
  ["notes", address("notes/out/secret"), "xhr", false],
  ["notes", address("notes/../clock/pages/index.html"), "mainFrame", false],
  ["notes", address("notes"), "subFrame", false],
  ["notes", address("secret"), "image", false],
  ["notes", "file://other/etc/hostname", "mainFrame", false],
  ["notes", "https://board.example/", "mainFrame", false],
  ["notes", "https://board.example/", "subFrame", false],
  ["notes", "https://board.example/data.json", "xhr", true],
  ["", address("secret"), "mainFrame", false],
])(
  "whether a page of the extension %j can load %s as %s: %s",
  async (name, url, resourceType, isAllowed) => {
    // The empty name becomes a null folder, which stands for a page without an extension; even a
    // local file is refused there.
    const folder = name && join(root, name);
    expect(await mayLoad(folder || null, { url, resourceType })).toBe(isAllowed);
  },
);

// The last page belongs to no extension, so there is nothing its link could lead out of and the
// answer is false.
test.each([
  ["notes/pages/index.html", address("notes/other.html#a"), false],
  ["notes/pages/index.html", address("clock/index.html"), true],
  ["notes/pages/index.html", "https://board.example/", true],
  ["secret", "https://board.example/", false],
])("whether a link leads out of the extension, from %s to %s: %s", (page, target, expected) => {
  expect(leavesPackage(address(page), target)).toBe(expected);
});

test.each([
  ["notes/pages/index.html", "true", true, true],
  ["notes/pages/index.html", undefined, false, false],
  // Its view says that nothing can be loaded.
  ["secret", "true", true, false],
])("%s in a view that requests access (%s)", (path, nodeintegration, isShown, hasAccess) => {
  const preferences: WebPreferences = {};
  // Without a value the attribute is left out entirely, as spreading undefined adds no key.
  const attributes = { src: address(path), ...(nodeintegration && { nodeintegration }) };
  expect(prepareEmbeddedPage(preferences, attributes)).toBe(isShown);
  const { nodeIntegration, contextIsolation, sandbox } = preferences;
  // Access means Node integration on, with isolation and sandbox off. Negating the last two makes
  // all three values equal, so one expected flag covers them and a half-opened view fails.
  expect([nodeIntegration, !contextIsolation, !sandbox]).toEqual(Array(3).fill(hasAccess));
});
