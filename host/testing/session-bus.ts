import { once } from "node:events";
import { SessionBus } from "@host/bus/session-bus";
import { spawnBound } from "@root/scripts/children.mjs";

export interface TestBus {
  /** For the program that is to use the bus. */
  readonly address: string;
  /** The test's own connection, by which it plays the desktop's services. */
  readonly desktop: SessionBus;
  stop(): void;
}

/** Starts a session bus for one test file. */
export async function openSessionBus(): Promise<TestBus> {
  const args = ["--session", "--print-address", "--nofork"];
  const daemon = spawnBound("dbus-daemon", args, { stdio: ["ignore", "pipe", "ignore"] });
  if (!daemon.stdout) throw new Error("The session bus has no output.");
  const address = String(await once(daemon.stdout, "data")).trim();
  const desktop = await SessionBus.connect(address);
  if (!desktop) throw new Error("There is no session bus.");
  const stop = () => {
    desktop.close();
    daemon.kill();
  };
  return { address, desktop, stop };
}
