/** Keys that work whatever program is in front, by the name of what they do. */
const accelerators = new Map<string, string>();

function log(event: string, name: string, accelerator: string, style = "purpleOutline"): void {
  console.collapse(`${event} ${name}: ${accelerator}`, style);
  console.groupEnd();
}

async function unregisterGlobalShortcut(name: string): Promise<void> {
  const accelerator = accelerators.get(name);
  if (accelerator === undefined) return;
  accelerators.delete(name);
  try {
    await shellAPI.globalShortcutUnregister(name, accelerator);
  } catch (error) {
    console.warn("Unregister shortcut error:", name, error);
  }
  log("GLOBAL HOTKEY REMOVE", name, accelerator);
}

/** Gives the name another accelerator. One that the system refuses is logged. */
async function registerGlobalShortcut(
  name: string,
  accelerator: string,
  callback: () => unknown,
): Promise<void> {
  await unregisterGlobalShortcut(name);
  if (!accelerator) {
    console.collapse(`GLOBAL HOTKEY BIND ${name}: error`, "purpleOutline");
    console.color("Cannot bind empty accelerator", "red");
    console.groupEnd();
    return;
  }
  accelerators.set(name, accelerator);
  try {
    const isAccepted = await shellAPI.globalShortcutRegister(name, accelerator, () => {
      log("GLOBAL KEY ACTIVE", name, accelerator, "redOutline");
      callback();
    });
    if (!isAccepted) throw new Error("Another program uses these keys.");
  } catch (error) {
    console.warn("Register shortcut error:", name, accelerator, error);
  }
  log("GLOBAL HOTKEY BIND", name, accelerator);
}

async function unregisterAll(): Promise<void> {
  accelerators.clear();
  await shellAPI.globalShortcutUnregisterAll();
}

export const shortcut = {
  registerGlobalShortcut,
  unregisterGlobalShortcut,
  isGlobalShortcutRegistered: (accelerator: string): Promise<boolean> =>
    shellAPI.globalShortcutIsRegistered(accelerator),
  unregisterAll,
};
