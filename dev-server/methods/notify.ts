import type { Context } from "@dev-server/context";
import type { Notification } from "@dev-server/store/changes";

/** Prepared notifications have a placeholder for the address of the server, which can change. */
export const notificationsOf = ({ address, store }: Context, person: number): Notification[] =>
  JSON.parse(JSON.stringify(store.notificationsOf(person)).replaceAll("{server}", address));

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
