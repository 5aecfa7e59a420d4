/** Global keyboard shortcuts by name. */
import { shortcutChannel } from "@/constants/remote-events";

/** Accelerators by name, without those that the system has refused. */
const accelerators = new Map<string, string>();

let lastChange: Promise<unknown> = Promise.resolve();

/** Runs changes one after the other, so that the last of two quick changes wins. */
function inTurn(change: () => Promise<void>): Promise<void> {
  const done = lastChange.then(change);
  lastChange = done.catch(() => {});
  return done;
}

function log(event: string, name: string, accelerator: string, style = "purpleOutline"): void {
  console.collapse(`${event} ${name}: ${accelerator}`, style);
  console.groupEnd();
}

async function release(name: string): Promise<void> {
  const accelerator = accelerators.get(name);
  if (!accelerator) return;
  accelerators.delete(name);
  try {
    await shellAPI.globalShortcutUnregister(name, accelerator);
  } catch (error) {
    console.warn("Unregister shortcut error:", name, error);
  }
  log("GLOBAL HOTKEY REMOVE", name, accelerator);
}

async function bind(name: string, accelerator: string, callback: () => unknown): Promise<void> {
  await release(name);
  if (!accelerator) {
    console.collapse(`GLOBAL HOTKEY BIND ${name}: error`, "purpleOutline");
    console.color("Cannot bind empty accelerator", "red");
    console.groupEnd();
    return;
  }
  const press = (): void => {
    log("GLOBAL KEY ACTIVE", name, accelerator, "redOutline");
    callback();
  };
  try {
    const isAccepted = await shellAPI.globalShortcutRegister(name, accelerator, press);
    if (!isAccepted) throw new Error("These keys are used by another program.");
    accelerators.set(name, accelerator);
  } catch (error) {
    shellAPI.ipcOff(shortcutChannel(name), press);
    console.warn("Register shortcut error:", name, accelerator, error);
  }
  log("GLOBAL HOTKEY BIND", name, accelerator);
}

export const shortcut = {
  /** Changes the accelerator of a name. A refused accelerator is logged. */
  registerGlobalShortcut: (
    name: string,
    accelerator: string,
    callback: () => unknown,
  ): Promise<void> => inTurn(() => bind(name, accelerator, callback)),
  unregisterGlobalShortcut: (name: string): Promise<void> => inTurn(() => release(name)),
  isGlobalShortcutRegistered: (accelerator: string): Promise<boolean> =>
    shellAPI.globalShortcutIsRegistered(accelerator),
  unregisterAll: (): Promise<void> =>
    inTurn(async () => {
      accelerators.clear();
      await shellAPI.globalShortcutUnregisterAll();
    }),
};
