/*
 * Tests the pinned apps on the navbar in a browser: their order, how many fit, badly described
 * entries and the use by keyboard. Each test starts with the same registered apps, some of which
 * must not appear, and removes all of them afterwards. The height given to the column decides how
 * many rows of 48 pixels there are, and thereby which entries move behind the button "more".
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "@/components/context-menu";
import { initLang } from "@/core/lang";
import { openRoute } from "@/core/ui/testing/open-route";
import { createExtension } from "@/exts/extension";
import { getExt, getExts, triggerExtensionChange } from "@/exts/exts";
import { connectTestRuntime } from "@/exts/testing/runtime";
import { NavbarActiveIDContext } from "@/views/main/navbar-context";
import ExtsNavbarView from ".";
import "@/views/main/main.css";

/**
 * Registers an app that is pinned unless the members say otherwise. They go into the manifest,
 * while the data holds what the client keeps about it, such as the install time.
 */
const addApp = (name: string, members: object = {}, data: object = {}) =>
  triggerExtensionChange(
    createExtension(
      {
        name,
        type: "app",
        version: "1",
        webViewUrl: "https://a.b",
        pinnedOnMenu: true,
        ...members,
      },
      data,
    ),
    "add",
  );

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  connectTestRuntime();
  await initLang();
  localStorage.clear();
  // Registered before the earlier one, so that the order of registration can't pass for that of
  // the install times.
  addApp("late", {}, { installTime: 2 });
  addApp("early", {}, { installTime: 1 });
  addApp("first", { pinnedOnMenu: "main-fixed" }, { remote: true, remoteLoaded: true });
  addApp("last", { pinnedOnMenuOrder: 9 });
  // This app and the two after it must not appear: one isn't pinned, one is disabled and one is
  // hidden.
  addApp("free", { pinnedOnMenu: false });
  addApp("off", {}, { disabled: true });
  addApp("hidden", { hidden: true });
});
afterEach(() => triggerExtensionChange(getExts(), "remove"));

/**
 * Without a setter, the highlighted id stays "late" whatever the route is.
 */
const activeID = {
  originNavbarActiveID: "late",
  finalNavbarActiveID: "late",
  setFinalNavbarActiveID: null,
};
const show = (height: number) =>
  draw(
    <NavbarActiveIDContext value={activeID}>
      <div className="app-navbar-main" style={{ position: "relative", width: 56, height }}>
        <ExtsNavbarView />
      </div>
    </NavbarActiveIDContext>,
  );
const ids = (selector: string) =>
  [...stage.querySelectorAll<HTMLElement>(selector)].map(({ dataset }) => dataset.id);
/**
 * Takes direct children only, which leaves out the links in the list of the button "more".
 */
const shown = () => ids("#appNavbarExts > a");

// 192 pixels are four rows, enough for all four entries. 191 pixels are only three, and the button
// takes one, so two entries remain. 47 pixels are no row at all.
test.each([
  [4 * 48, ["first", "early", "late", "last"]],
  [4 * 48 - 1, ["first", "early"]],
  [47, []],
])("in %s pixels, the navbar shows %j", async (height, expected) => {
  show(height);
  await vi.waitFor(() => expect(shown()).toEqual(expected));
});

test("an app that describes its entries wrongly doesn't break the navbar", async () => {
  // These members have types that the navbar can't use. Those of the next line are plain text, but
  // under names to which React gives a meaning of its own.
  const odd = { icon: 5, label: {}, hint: [], noticeCount: "many", className: 7, url: null };
  const plain = { style: "color: red", ref: "item", dangerouslySetInnerHTML: "<b>", key: "a" };
  const items = [{ id: "a", ...odd }, { id: "b", ...plain }, null, "-"];
  connectTestRuntime({ "/exts/odd/main.js": { createAppMenuItems: () => items } });
  addApp("odd", { main: "main.js", pinnedOnMenuOrder: -1 }, { localPath: "/exts/odd" });
  getExt("odd")?.attach();
  show(7 * 48);
  // Waits for the last entry too, since the other apps must survive. What becomes of the two items
  // that aren't objects is left open.
  await vi.waitFor(() =>
    expect(shown()).toEqual(expect.arrayContaining(["odd/a", "odd/b", "last"])),
  );
});

test("the entries that don't fit are reached by keyboard", async () => {
  await openRoute("exts/app/late");
  // A resting pointer would open the list.
  await userEvent.hover(stage, { position: { x: 300, y: 250 } });
  show(2 * 48);
  await vi.waitFor(() => expect(shown()).toEqual(["first"]));
  const more = stage.querySelector<HTMLElement>(".app-navbar-more > button");
  // The highlighted entry "late" is behind the button, so the button is highlighted in its place.
  expect(more?.classList.contains("active")).toBe(true);
  more?.focus();
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() =>
    expect(ids(".collapse-menu-items > a")).toEqual(["early", "late", "last"]),
  );
  const focused = () => (document.activeElement as HTMLElement).dataset.id;
  // The first key moves from the button to "early", the second to "late". Going up twice then
  // passes "early" and wraps around to "last".
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  expect(focused()).toBe("late");
  await userEvent.keyboard("{ArrowUp}{ArrowUp}");
  expect(focused()).toBe("last");
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(ids(".collapse-menu-items > a")).toEqual([]));
  expect(document.activeElement).toBe(more);
});
