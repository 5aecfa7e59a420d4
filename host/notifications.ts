/** Shows notifications of pages under the application's name. */
import { app } from "./app";
import { type NotificationContent, showNotification } from "./bus/notification";
import { hostPrefix } from "./channel/messages";
import { hostCalls, type InvokeEvent, type MessageEvent } from "./ipc-main";

/** Functions that close a notification, by page and the page's own id. */
const closers = new Map<string, () => void>();

hostCalls.handle(
  "host:show-notification",
  async ({ sender }: InvokeEvent, key: number, content: Omit<NotificationContent, "program">) => {
    const name = `${sender.id} ${key}`;
    const tell = (event: "click" | "close") => {
      if (event === "close") closers.delete(name);
      if (!sender.isDestroyed()) sender.send(`${hostPrefix}notification`, key, event);
    };
    const events = { click: () => tell("click"), close: () => tell("close") };
    const close = await showNotification({ ...content, program: app.getName() }, events);
    if (close) closers.set(name, close);
    return close !== null;
  },
);

hostCalls.on("host:close-notification", ({ sender }: MessageEvent, key: number) =>
  closers.get(`${sender.id} ${key}`)?.(),
);
