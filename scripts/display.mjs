import { once } from "node:events";
import { spawnBound, stopChild } from "./children.mjs";

/**
 * Opens a virtual display, by default with a window manager.
 * @param {{ size?: string, windowManager?: boolean }} [options]
 * @returns {Promise<{
 *   name: string,
 *   manager: import("node:child_process").ChildProcess | null,
 *   stop: () => Promise<void>,
 * }>}
 */
export async function openDisplay({ size = "1600x1000", windowManager = true } = {}) {
  // "-r": no key repeats while it is down. On a busy machine, tests would type letters several times.
  const server = spawnBound(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", `${size}x24`, "-r", "-noreset", "-nolisten", "tcp"],
    { stdio: ["ignore", "ignore", "ignore", "pipe"] },
  );
  const [first] = await Promise.race([
    once(server.stdio[3], "data"),
    once(server, "exit").then(() => {
      throw new Error("The virtual display could not be opened.");
    }),
  ]);
  const name = `:${String(first).trim()}`;
  const children = [server];
  let manager = null;
  if (windowManager) {
    const env = { ...process.env, DISPLAY: name };
    // The window manager runs this command when it is ready.
    manager = spawnBound("openbox", ["--sm-disable", "--startup", "echo ready"], {
      stdio: ["ignore", "pipe", "ignore"],
      env,
    });
    children.unshift(manager);
    await Promise.race([once(manager.stdout, "data"), once(manager, "exit")]);
  }
  return {
    name,
    manager,
    stop: async () => {
      for (const child of children) await stopChild(child);
    },
  };
}
