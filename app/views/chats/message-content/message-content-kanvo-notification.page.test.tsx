import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import ScrollList from "@/components/scroll-list";
import "@/core/chathistory-api/fill";
import { createNotificationMessage } from "@/core/im/chat-message/notification-message";
import { initLang } from "@/core/lang";
import { MainQueryClient } from "@/core/query-client";
import { connectExtensionRuntime } from "@/utils/extension-runtime";
import "@/views/chats/message-list-item/messages.css";
import MessageContent from ".";

const create = (content: unknown, more: object = {}) =>
  createNotificationMessage({
    ...{ id: 1, contentType: "kanvo-story-opened", title: "New story", sender: { id: "kanvo" } },
    content: JSON.stringify(content),
    ...more,
  });

const item = (id: number) => ({ id, name: `Story ${id}`, cardURL: `https://k.example/${id}?a=1` });
const place = { parentType: "product", headTitle: "Shop", headSubTitle: "Payment" };

const links = () => [...stage.querySelectorAll("a")].map((link) => [link.textContent, link.href]);

beforeEach(async () => {
  await initLang();
  MainQueryClient.clear();
});

test.each([
  ["a notification with its items", create([item(1), item(2)], place)],
  ["a content with everything", create({ ...place, content: JSON.stringify([item(1), item(2)]) })],
])("several items link to the app: %s", (_, message) => {
  draw(<MessageContent message={message} />);
  const lead = "krt:openInApp/kanvo-integrated/https%3A%2F%2Fk.example%2F";
  expect(links()).toEqual([
    ["Story 1", `${lead}1%3Fa%3D1`],
    ["Story 2", `${lead}2%3Fa%3D1`],
  ]);
  expect(stage.textContent).toContain("待评审New storyShop/Payment");
});

test("a notification without items only contains the header", () => {
  draw(<MessageContent message={create([], place)} />);
  expect(stage.textContent).toBe("待评审New storyShop/Payment");
});

test.each([
  ["a list", () => Reflect.deleteProperty(window, "ontouchstart")],
  ["a list for touch screens", () => Object.assign(window, { ontouchstart: null })],
])(
  "an embedded page opens in the message, and the messages above keep their position while it grows in %s",
  async (_, set) => {
    set();
    const entry = "https://k.example/visit/7";
    const getEntryUrl = vi
      .fn()
      .mockRejectedValueOnce(new Error("No line"))
      .mockResolvedValue(entry);
    connectExtensionRuntime({
      registerExtensionAPI: () => undefined,
      checkExtensionAPIPermission: () => false,
      exts: { getExt: (name) => ({ name, available: true, getEntryUrl }) },
    });
    const message = create(item(3), { url: "https://k.example/3" });
    draw(
      <ScrollList stickyToBottom style={{ height: 300 }}>
        <div style={{ height: 400 }}>Above</div>
        <MessageContent message={message} />
        <div style={{ height: 60 }}>Below</div>
      </ScrollList>,
    );
    expect(links()).toEqual([["Story 3", "https://k.example/3"]]);
    const title = page.getByText("New story").element();
    const topOf = () => Math.round(title.getBoundingClientRect().top);
    await vi.waitFor(() => expect(topOf()).toBeGreaterThan(100));

    const toggle = page.getByRole("button", { name: "点击展开" });
    await toggle.click();
    await expect.element(page.getByRole("alert")).toHaveTextContent("No line");
    await page.getByRole("button", { name: "点击收起" }).click();
    await toggle.click();
    await vi.waitFor(() => expect(stage.querySelector(`[src="${entry}"]`)).not.toBeNull());
    const address = "https://k.example/3?a=1&display=card&isNotice=1";
    expect(getEntryUrl).toHaveBeenLastCalledWith(address, { disposition: "card" });
    const opened = stage.querySelector(".app-message-project-page");
    expect(opened?.getBoundingClientRect().bottom).toBeLessThanOrEqual(300);

    const top = topOf();
    const box = stage.querySelector<HTMLElement>(".app-message-project");
    for (const height of [150, 220]) {
      const more = Object.assign(document.createElement("div"), { style: `height: ${height}px` });
      opened?.append(more);
      await vi.waitFor(() => expect(box?.clientHeight).toBeGreaterThan(height));
      expect(topOf()).toBe(top);
    }
  },
);
