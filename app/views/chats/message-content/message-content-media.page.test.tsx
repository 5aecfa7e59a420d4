import "@/platform/testing/bridge";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { events } from "@/core/events";
import { ChatMessage } from "@/core/im/chat-message";
import { enter, leave } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { setDebugLogLevel } from "@/utils/debug";
import MessageContentMedia from "./message-content-media";

setDebugLogLevel(0);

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
  const content = { id: 7, gid: "p", name: "a.png", type: "image/png", size: 50_000, send: true };
  const about = { id: 5, index: 5, cgid: "g", user: 2, date: Date.now(), contentType: "image" };
  const message = new ChatMessage({ ...about, content: JSON.stringify(content) });
  root.render(<MessageContentMedia message={message} />);
  const broken = () => page.querySelector<HTMLElement>(".media-broken.has-reload");
  await vi.waitFor(() => expect(broken()).not.toBeNull());
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(ask).toHaveBeenCalledTimes(1);

  broken()?.click();
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  await vi.waitFor(() => expect(broken()).not.toBeNull());
  const user = getCurrentUser();
  if (user) events.emit("server.user.reconnect", user);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(3));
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
