/** CPU time of the page's main thread, without waiting and other programs. */
import { onTestFinished } from "vitest";
import { cdp } from "vitest/browser";

interface Session {
  send(method: "Performance.enable", options: { timeDomain: "threadTicks" }): Promise<unknown>;
  send(method: "Performance.disable"): Promise<unknown>;
  send(method: "Performance.getMetrics"): Promise<{ metrics: { name: string; value: number }[] }>;
}

const session = () => cdp() as unknown as Session;

/** Measuring slows down each task, so it ends with the test. */
export async function watchMainThread(): Promise<void> {
  onTestFinished(async () => {
    await session().send("Performance.disable");
  });
  await session().send("Performance.enable", { timeDomain: "threadTicks" });
}

/** Milliseconds of work since `watchMainThread`. */
export async function readWork(): Promise<number> {
  const { metrics } = await session().send("Performance.getMetrics");
  return 1000 * (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN);
}
