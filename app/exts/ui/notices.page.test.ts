/*
 * Lets the server, through push, and an extension, through sendLocalNotification, take turns in
 * adding notifications, and checks that all of them are counted as unread and announced. The user,
 * the chat and the message store are set up first, and the test waits until the store is ready.
 */
import { afterEach, expect, test, vi } from "vitest";
import "@/platform/testing/bridge";
import { NOTIFICATION_CHAT_GID } from "@/core/im/chat";
import { createNotificationMessage } from "@/core/im/chat-message/notification-message";
import { subscribeReceiveNewMessages } from "@/core/im/chat-message-notice";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, getChat, leave, list, push } from "@/core/im/testing/account";
import { socket } from "@/core/server/app-socket";
import { createExtension } from "@/exts/extension";
import { triggerExtensionChange } from "@/exts/exts";
import { sendLocalNotification } from "./notices";

afterEach(leave);

test("an extension's notification is announced, and so are later ones of the server", async () => {
  // A connection that answers with an empty list lets the store become ready without a server.
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  vi.spyOn(socket, "sendAndListen").mockResolvedValue([] as never);
  await enter();
  list({ gid: NOTIFICATION_CHAT_GID, type: "system" });
  await chatMessagesStore.fetchMissedMessages();
  await vi.waitFor(() => expect(chatMessagesStore.isReady).toBe(true));
  let announced = 0;
  const subscription = subscribeReceiveNewMessages((ids) => {
    announced += ids.length;
  });
  const notificationSenders = { board: { name: "Ticket board" } };
  triggerExtensionChange(
    createExtension({ name: "tickets", version: "2", notificationSenders }),
    "add",
  );
  push("syncNotifications", [{ id: 71, title: "one" }]);
  // Without a sender, the extension itself becomes the sender. The id and type given here are
  // overwritten by sendLocalNotification.
  const [sent] = sendLocalNotification("tickets", { title: "Call", id: 5, type: "normal" }) ?? [];
  expect(sent && createNotificationMessage(sent)).toMatchObject({
    title: "Call",
    sender: { id: "ext-tickets", url: "!showExtensionDialog/tickets" },
    notification: { ext: "tickets", extVer: "2" },
  });
  // The chat list reads the stored name.
  const [board] = sendLocalNotification("tickets", { title: "New", sender: { id: "board" } }) ?? [];
  // Only the id is given; the name comes from notificationSenders in the manifest.
  expect(board?.getDataValue("sender")).toMatchObject({ id: "board", realname: "Ticket board" });
  push("syncNotifications", [{ id: 72, title: "two" }]);
  // Two from the server and two from the extension.
  expect(getChat(NOTIFICATION_CHAT_GID).unreadMessagesCount).toBe(4);
  await vi.waitFor(() => expect(announced).toBe(4));
  subscription.unsubscribe();
  expect(sendLocalNotification("unknown", "hello")).toBeUndefined();
});
