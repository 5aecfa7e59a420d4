/** Keys that work whatever program is in front, by the name of what they do. */
import { shortcutChannel } from "@/constants/remote-events";

interface Binding {
  readonly accelerator: string;
  /** Refused keys belong to another program, or to another window or name of this one. */
  readonly isHeld: boolean;
}

const bindings = new Map<string, Binding>();

let lastChange: Promise<unknown> = Promise.resolve();

/** One change after the other: of two quick ones for a name only the later must stay. */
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
  const binding = bindings.get(name);
  if (!binding) return;
  const { accelerator, isHeld } = binding;
  bindings.delete(name);
  try {
    if (isHeld) await shellAPI.globalShortcutUnregister(name, accelerator);
  } catch (error) {
    console.warn("Unregister shortcut error:", name, error);
  }
  log("GLOBAL HOTKEY REMOVE", name, accelerator);
}

async function bind(name: string, accelerator: string, callback: () => unknown): Promise<void> {
  const press = (): void => {
    log("GLOBAL KEY ACTIVE", name, accelerator, "redOutline");
    callback();
  };
  let isHeld = false;
  try {
    isHeld = await shellAPI.globalShortcutRegister(name, accelerator, press);
    if (!isHeld) throw new Error("These keys are taken.");
  } catch (error) {
    shellAPI.ipcOff(shortcutChannel(name), press);
    console.warn("Register shortcut error:", name, accelerator, error);
  }
  bindings.set(name, { accelerator, isHeld });
  log("GLOBAL HOTKEY BIND", name, accelerator);
}

/** Gives the name another accelerator. One that the system refuses is logged. */
const registerGlobalShortcut = (
  name: string,
  accelerator: string,
  callback: () => unknown,
): Promise<void> =>
  inTurn(async () => {
    await release(name);
    if (accelerator) return bind(name, accelerator, callback);
    console.collapse(`GLOBAL HOTKEY BIND ${name}: error`, "purpleOutline");
    console.color("Cannot bind empty accelerator", "red");
    console.groupEnd();
  });

export const shortcut = {
  registerGlobalShortcut,
  unregisterGlobalShortcut: (name: string): Promise<void> => inTurn(() => release(name)),
  isGlobalShortcutRegistered: (accelerator: string): Promise<boolean> =>
    shellAPI.globalShortcutIsRegistered(accelerator),
  unregisterAll: (): Promise<void> =>
    inTurn(async () => {
      bindings.clear();
      await shellAPI.globalShortcutUnregisterAll();
    }),
};
