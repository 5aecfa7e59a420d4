/**
 * Asks for permission if the user hasn't decided yet, then shows a notification; rejects with
 * "denied" unless permission is granted.
 */
export interface DesktopNotification extends NotificationOptions {
  readonly title: string;
  readonly click?: (event: Event) => unknown;
}

async function isAllowed(): Promise<boolean> {
  const { permission } = Notification;
  const answer = permission === "default" ? await Notification.requestPermission() : permission;
  return answer === "granted";
}

/** Shows a desktop notification. */
export async function showNotification({
  title,
  click,
  ...options
}: DesktopNotification): Promise<Notification> {
  if (!(await isAllowed())) throw new Error("denied");
  // `title` and `click` were split off, so `options` holds just the remaining notification
  // options.
  const notification = new Notification(title, options);
  if (click) notification.onclick = click;
  return notification;
}
