import { getRoutePath, setRoutePath } from "@/core/ui/router";

/** Changes the route and waits until all listeners have been notified. */
export async function openRoute(...segments: readonly string[]): Promise<void> {
  const heard = new Promise((resolve) => {
    addEventListener("hashchange", resolve, { once: true });
  });
  const before = getRoutePath();
  if (setRoutePath(...segments) !== before) await heard;
}
