/** What the page itself has worked: neither waiting nor other programs count. */
import { cdp } from "vitest/browser";

interface Session {
  send(method: "Performance.enable", options: { timeDomain: "threadTicks" }): Promise<unknown>;
  send(method: "Performance.getMetrics"): Promise<{ metrics: { name: string; value: number }[] }>;
}

const session = () => cdp() as unknown as Session;

export const watchMainThread = (): Promise<unknown> =>
  session().send("Performance.enable", { timeDomain: "threadTicks" });

/** Milliseconds of work since the page began to be watched. */
export async function readWork(): Promise<number> {
  const { metrics } = await session().send("Performance.getMetrics");
  return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
}
