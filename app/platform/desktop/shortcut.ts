/** Global keyboard shortcuts by name. */
import { shortcutChannel } from "@/constants/remote-events";

interface Binding {
  readonly name: string;
  readonly accelerator: string;
  readonly callback: () => unknown;
  /** False if another program, window or shortcut has registered the same keys. */
  isHeld: boolean;
}

const bindings = new Map<string, Binding>();

let lastChange: Promise<unknown> = Promise.resolve();

/** Runs changes one after the other, so that the last of two quick changes wins. */
function inTurn(change: () => Promise<void>): Promise<void> {
  const done = lastChange.then(change);
  lastChange = done.catch(() => {});
  return done;
}

function log(event: string, { name, accelerator }: Binding, style = "purpleOutline"): void {
  console.collapse(`${event} ${name}: ${accelerator}`, style);
  console.groupEnd();
}

async function take(binding: Binding): Promise<void> {
  const { name, accelerator, callback } = binding;
  const press = (): void => {
    log("GLOBAL KEY ACTIVE", binding, "redOutline");
    callback();
  };
  try {
    binding.isHeld = await shellAPI.globalShortcutRegister(name, accelerator, press);
    if (!binding.isHeld) throw new Error("These keys are used by another program.");
  } catch (error) {
    shellAPI.ipcOff(shortcutChannel(name), press);
    throw error;
  }
}

async function release(name: string): Promise<void> {
  const binding = bindings.get(name);
  if (!binding) return;
  bindings.delete(name);
  try {
    if (binding.isHeld) await shellAPI.globalShortcutUnregister(name, binding.accelerator);
  } catch (error) {
    console.warn("Unregister shortcut error:", name, error);
  }
  log("GLOBAL HOTKEY REMOVE", binding);
}

const retryRefused = (): Promise<void> =>
  inTurn(async () => {
    for (const binding of bindings.values())
      if (!binding.isHeld) await take(binding).catch(() => {});
  });

let isRetrying = false;

/**
 * Retries shortcuts that were taken, for example by the window of another account that has closed
 * since.
 */
function retryOnFocus(): void {
  if (isRetrying) return;
  isRetrying = true;
  shellAPI.onWindowFocus(retryRefused);
}

async function bind(name: string, accelerator: string, callback: () => unknown): Promise<void> {
  await release(name);
  if (!accelerator) {
    console.collapse(`GLOBAL HOTKEY BIND ${name}: error`, "purpleOutline");
    console.color("Cannot bind empty accelerator", "red");
    console.groupEnd();
    return;
  }
  const binding = { name, accelerator, callback, isHeld: false };
  bindings.set(name, binding);
  retryOnFocus();
  await take(binding).catch((error) =>
    console.warn("Register shortcut error:", name, accelerator, error),
  );
  log("GLOBAL HOTKEY BIND", binding);
}

/** Releases the shortcuts of this window, but not those of others. */
export const releaseAll = (): Promise<void> =>
  inTurn(async () => {
    for (const name of bindings.keys()) await release(name);
  });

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
      bindings.clear();
      await shellAPI.globalShortcutUnregisterAll();
    }),
};
