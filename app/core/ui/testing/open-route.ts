import { getRoutePath, setRoutePath } from "@/core/ui/router";

/** Goes to a route and waits until everybody has heard of it. */
export async function openRoute(...segments: readonly string[]): Promise<void> {
  const heard = new Promise((resolve) => {
    addEventListener("hashchange", resolve, { once: true });
  });
  const before = getRoutePath();
  if (setRoutePath(...segments) !== before) await heard;
}
