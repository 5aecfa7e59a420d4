import { once } from "node:events";
import { SessionBus } from "@host/bus/session-bus";
import { spawnBound } from "@root/scripts/children.mjs";

export interface TestBus {
  /** Address for the tested program. */
  readonly address: string;
  /** The test's own connection, on which it simulates desktop services. */
  readonly desktop: SessionBus;
  stop(): void;
}

/** Starts a separate session bus. */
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
