import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import platform from "@/platform";
import { getRoutePath } from "./router";
import "./register-commands";
import { startLinks } from "./url";

startLinks();

type Key = "Shift" | "Control" | "Alt";

async function click(href: string, ...modifiers: readonly Key[]): Promise<void> {
  const link = document.createElement("a");
  link.href = href;
  link.textContent = href;
  document.body.replaceChildren(link);
  await userEvent.click(link, { modifiers: [...modifiers] });
}

test.each(["mailto:tom@example.com", "tel:+49301234"])(
  "%s is opened by the system",
  async (address) => {
    const openExternal = vi.fn().mockResolvedValue(undefined);
    Object.assign(platform.modules.ui, { openExternal });
    await click(address);
    expect(openExternal.mock.calls).toEqual([[address]]);
  },
);

// Otherwise the browser would open a second window or save the page.
test.each<Key>(["Shift", "Control", "Alt"])("a chat opens here, also with %s held", async (key) => {
  const route = `#/chats/recents/${key}`;
  await click(route, key);
  await expect.poll(getRoutePath).toBe(route);
});

test("a link with two addresses never replaces the page", () => {
  const link = document.createElement("a");
  link.href = "https://example.com/";
  link.dataset.url = "#/chats";
  document.body.replaceChildren(link);
  const click = new MouseEvent("click", { bubbles: true, cancelable: true });
  link.dispatchEvent(click);
  expect(click.defaultPrevented).toBe(true);
});
