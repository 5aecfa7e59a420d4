/** A connection to the X server with promises. Used in the worker. */
import x11, { type Display, type Property, type XClient, type XEvent } from "x11";

export interface XConnection {
  readonly display: Display;
  /** For requests without a reply: `client.MapWindow(id)`. */
  readonly client: XClient;
  readonly root: number;
  /** For requests with a reply: `await ask("GetGeometry", id)`. */
  ask<T>(request: string, ...args: unknown[]): Promise<T>;
  extension<T>(name: string): Promise<T>;
  atom(name: string): Promise<number>;
  readProperty(window: number, name: string): Promise<Property>;
  /** Reads a property with 32-bit items. */
  readNumbers(window: number, name: string): Promise<number[]>;
  writeNumbers(window: number, name: string, type: string, values: number[]): Promise<void>;
  removeProperty(window: number, name: string): Promise<void>;
  /** Sends a client message to the window manager. */
  tellManager(window: number, message: string, values: number[]): Promise<void>;
  /** Adds events of the root window to those already selected. */
  watchRoot(eventMask: number): void;
  onEvent(listener: (event: XEvent) => void): void;
}

export function readNumbers(data: Buffer): number[] {
  return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4));
}

/** Uses the environment's display if no name is given. */
export async function openConnection(name?: string): Promise<XConnection> {
  const display = await new Promise<Display>((resolve, reject) =>
    x11.createClient(name ? { display: name } : {}, (error, opened) =>
      error ? reject(error) : resolve(opened),
    ),
  );
  const client = display.client;
  const root = display.screen[0]?.root ?? 0;
  const atoms = new Map<string, Promise<number>>();
  let rootMask = 0;

  // Requests about windows that have closed in the meantime fail as expected.
  client.on("error", (error) => {
    if (!/window|drawable/i.test(error.message)) console.error(`X server: ${error.message}`);
  });

  // Returning true tells the package that the error was handled.
  const ask = <T>(request: string, ...args: unknown[]) =>
    new Promise<T>((resolve, reject) => {
      client[request](...args, (error: Error | null, value: T) => {
        if (error) reject(error);
        else resolve(value);
        return true;
      });
    });

  const atom = (name: string) => {
    const known = atoms.get(name) ?? ask<number>("InternAtom", false, name);
    atoms.set(name, known);
    return known;
  };

  const readProperty = async (window: number, name: string) =>
    ask<Property>("GetProperty", 0, window, await atom(name), 0, 0, 0x1fffffff);

  return {
    display,
    client,
    root,
    ask,
    atom,
    readProperty,
    extension: <T>(name: string) =>
      new Promise<T>((resolve, reject) => {
        client.require(name, (error, extension) => {
          if (error) reject(error);
          else resolve(extension as T);
          return true;
        });
      }),
    readNumbers: async (window, name) => readNumbers((await readProperty(window, name)).data),
    writeNumbers: async (window, name, type, values) => {
      const [property, kind] = await Promise.all([atom(name), atom(type)]);
      client.ChangeProperty(0, window, property, kind, 32, values);
    },
    removeProperty: async (window, name) => {
      client.DeleteProperty(window, await atom(name));
    },
    tellManager: async (window, message, values) => {
      client.SendClientMessage(root, window, await atom(message), 32, values);
    },
    watchRoot: (eventMask) => {
      rootMask |= eventMask;
      client.ChangeWindowAttributes(root, { eventMask: rootMask });
    },
    onEvent: (listener) => client.on("event", listener),
  };
}
