import { files } from "@/platform/testing/bridge";
import "@/style/index.css";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { chathistoryAPI } from "@/core/chathistory-api";
import { events } from "@/core/events";
import { filesStore } from "@/core/files/files-store";
import { ChatMessage } from "@/core/im/chat-message";
import { enter, leave } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { createCachePath } from "@/platform/desktop/file-cache";
import { setDebugLogLevel } from "@/utils/debug";
import "@/views/chats/message-list-item/messages.css";
import MessageContentMedia from "./message-content-media";

setDebugLogLevel(0);

async function drawPicture(): Promise<Blob> {
  const canvas = new OffscreenCanvas(50, 50);
  canvas.getContext("2d")?.fillRect(0, 0, 50, 50);
  return canvas.convertToBlob();
}

let root: Root;
let page: HTMLElement;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await enter();
  page = document.body.appendChild(document.createElement("div"));
  root = createRoot(page);
});
afterEach(async () => {
  root.unmount();
  page.remove();
  vi.restoreAllMocks();
  await leave();
});

test("a picture that couldn't be loaded is requested again after a click or reconnect, but not automatically", async () => {
  const ask = vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("no line"));
  const messages = [5, 6].map((id) => {
    const content = { id, gid: `p${id}`, name: "a.png", type: "image/png", size: 50_000 };
    const about = { id, index: id, cgid: "g", user: 2, date: Date.now(), contentType: "image" };
    return new ChatMessage({ ...about, content: JSON.stringify({ ...content, send: true }) });
  });
  const show = (count: number) =>
    root.render(
      messages.slice(0, count).map((one) => <MessageContentMedia key={one.id} message={one} />),
    );
  const broken = () => page.querySelectorAll<HTMLElement>(".media-broken.has-reload");
  show(1);
  await vi.waitFor(() => expect(broken()).toHaveLength(1));
  show(2);
  // A second request for the first picture would come before this.
  await vi.waitFor(() => expect(broken()).toHaveLength(2));
  expect(ask).toHaveBeenCalledTimes(2);

  broken()[0]?.click();
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(3));
  await vi.waitFor(() => expect(broken()).toHaveLength(2));
  const user = getCurrentUser();
  if (user) events.emit("server.user.reconnect", user);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(5));
});

test("the button for a full picture isn't cut off beside a narrow one, and disappears once it's loaded", async () => {
  vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("no line"));
  lang.change("en", { "menu.image.download": "Load original" });
  const sizes = { size: 5e6, width: 90, height: 900, thumbnailWidth: 36, thumbnailHeight: 360 };
  const content = { id: 5, gid: "p", name: "a.png", type: "image/png", hasThumb: true, ...sizes };
  const about = { id: 5, index: 5, cgid: "g", user: 2, date: Date.now(), contentType: "image" };
  const message = new ChatMessage({
    ...about,
    content: JSON.stringify({ ...content, send: true }),
  });
  root.render(<MessageContentMedia message={message} />);
  const leftOf = (selector: string) => page.querySelector(selector)?.getBoundingClientRect().left;
  await vi.waitFor(() => expect(leftOf(".app-message-load-image")).toBeDefined());
  expect(leftOf(".app-message-load-image")).toBeGreaterThan(leftOf(".media-frame") ?? 0);

  // As after a restart, when the picture has been loaded before.
  const file = filesStore.getFile("p");
  const user = getCurrentUser();
  if (file && user) files.set(createCachePath(file, user), new Uint8Array(1));
  root.render(<MessageContentMedia key="again" message={message} />);
  await vi.waitFor(() => expect(leftOf(".app-message-load-image")).toBeUndefined());
});

test("a damaged film doesn't look like a failed download", async () => {
  lang.change("en", { "file.cannotPreviewTheFile": "no preview" });
  const content = { gid: "f", name: "a.mp4", type: "video/mp4", size: 4, send: true };
  const about = { id: 6, index: 6, cgid: "g", user: 2, date: Date.now(), contentType: "file" };
  const message = new ChatMessage({ ...about, content: JSON.stringify(content) });
  message.attachedFile = new File(["film"], "a.mp4", { type: "video/mp4" });
  root.render(<MessageContentMedia message={message} />);
  await vi.waitFor(() => expect(page.textContent).toBe("no preview"));
});

test("a forwarded picture is opened in the chat in which it was clicked", async () => {
  const open = vi.spyOn(chathistoryAPI.preview, "showChatMessageImagePreivew");
  open.mockResolvedValue(undefined);
  const picture = new File([await drawPicture()], "a.png", { type: "image/png" });
  const content = { gid: "p", name: "a.png", type: "image/png", size: picture.size, send: true };
  const messages = ["from", "to"].map((cgid, index) => {
    const about = { id: index + 7, index: 1, cgid, user: 2, date: Date.now() };
    const message = new ChatMessage({
      ...about,
      contentType: "image",
      content: JSON.stringify(content),
    });
    message.attachedFile = picture;
    return message;
  });
  root.render(messages.map((one) => <MessageContentMedia key={one.id} message={one} />));
  await vi.waitFor(() => expect(page.querySelectorAll("img")).toHaveLength(2));
  for (const shown of page.querySelectorAll("img")) await userEvent.dblClick(shown);
  expect(open.mock.calls.map(([cgid, id]) => [cgid, id])).toEqual([
    ["from", 7],
    ["to", 8],
  ]);
});
