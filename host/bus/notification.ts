/** Shows notifications through the desktop's notification service. */
import { openSessionBus, type Service, type SessionBus } from "./session-bus";

const service: Service = {
  name: "org.freedesktop.Notifications",
  path: "/org/freedesktop/Notifications",
  interface: "org.freedesktop.Notifications",
};

/** RGBA, four bytes per pixel. */
export interface Picture {
  width: number;
  height: number;
  pixels: Uint8Array;
}

export interface NotificationContent {
  /** Name of the application. */
  program: string;
  title: string;
  body: string;
  picture: Picture | null;
  isSilent: boolean;
}

export interface NotificationEvents {
  click(): void;
  close(): void;
}

/**
 * Callbacks by the id that the service gave. An entry stays until NotificationClosed arrives for
 * it or another connection is followed.
 */
const shown = new Map<number, NotificationEvents>();
let followed: SessionBus | null = null;
/** Whether the service interprets the body as markup. */
let readsMarkup = false;

/**
 * Runs its setup once per connection. After a reconnect the bus is a new object, so the old ids
 * are dropped and the signals are subscribed again.
 */
async function followService(bus: SessionBus): Promise<void> {
  if (followed === bus) return;
  // Set before the first await, so that a second notification shown meanwhile doesn't subscribe
  // twice and double the clicks.
  followed = bus;
  shown.clear();
  await bus.onSignal(service, "ActionInvoked", (id) => shown.get(Number(id))?.click());
  await bus.onSignal(service, "NotificationClosed", (id) => {
    shown.get(Number(id))?.close();
    shown.delete(Number(id));
  });
  const capabilities = await bus.call(service, "GetCapabilities");
  readsMarkup = Array.isArray(capabilities) && capabilities.includes("body-markup");
}

/**
 * The ampersand goes first, otherwise the entities made by the later steps would be escaped again:
 * "<" would end as "&amp;lt;".
 */
const escapeMarkup = (text: string): string =>
  text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;");

function describePicture({ width, height, pixels }: Picture) {
  // The order is fixed by the signature: width, height, bytes per row, alpha, bits per sample,
  // channels, pixels. Rows have no padding, so a picture 64 pixels wide has 256 bytes per row.
  const data = [width, height, width * 4, true, 8, 4, Buffer.from(pixels)];
  return ["image-data", ["(iiibiiay)", data]];
}

/** Returns a function that closes the notification, or null if there is no service. */
export async function showNotification(
  { program, title, body, picture, isSilent }: NotificationContent,
  events: NotificationEvents,
): Promise<(() => void) | null> {
  const bus = await openSessionBus();
  if (!bus || !(await bus.offers(service))) return null;
  await followService(bus);
  // The 0 asks for a new notification instead of replacing one, and -1 leaves the display time to
  // the service.
  const id = await bus.call(
    service,
    "Notify",
    "susssasa{sv}i",
    program,
    0,
    "",
    title,
    readsMarkup ? escapeMarkup(body) : body,
    // The default action: a click on the notification itself.
    ["default", ""],
    [
      ["category", ["s", "im.received"]],
      ["suppress-sound", ["b", isSilent]],
      ...(picture ? [describePicture(picture)] : []),
    ],
    -1,
  );
  // The id is known only from the reply. A signal that arrives with it still finds this entry,
  // because onSignal defers its listeners with setImmediate.
  shown.set(Number(id), events);
  return () => {
    if (bus.isOpen) bus.call(service, "CloseNotification", "u", id).catch(() => {});
  };
}
