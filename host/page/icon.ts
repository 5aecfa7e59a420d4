import { greeting } from "./connection";

/** The window's icon is the icon of its page. */
export function showIcon(): void {
  if (!greeting.icon) return;
  const link = document.createElement("link");
  link.rel = "icon";
  link.href = greeting.icon;
  document.head.append(link);
}
