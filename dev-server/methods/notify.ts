import type { Context } from "@dev-server/context";
import type { Notification } from "@dev-server/store/changes";

/** Sends somebody a notification, as other systems of the company do. */
export function notify(
  { clock, connections, store }: Context,
  person: number,
  about: Partial<Notification>,
): Notification {
  const notification: Notification = {
    id: store.newMessageId(),
    cgid: "notification",
    date: clock.seconds(),
    sender: { id: "server", name: "Tavrix" },
    title: "",
    content: "",
    contentType: "text",
    ...about,
  };
  store.change({ kind: "notification", person, notification });
  connections.pushToPerson(person, { method: "syncnotifications", data: [notification] });
  return notification;
}
