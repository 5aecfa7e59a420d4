/**
 * Reads and writes the X clipboard. The program that copies something keeps the data and sends it
 * to others on request, so it is lost when this worker ends, unless a clipboard manager takes it
 * over.
 */
import type { XEvent } from "x11";
import { readNumbers, type XConnection } from "./connection";

/** Content by media type. Blobs are passed between threads without copying. */
export type ClipboardData = Record<string, Blob>;

/** Maximum size that the `x11` package can write to a property at once. */
const pieceSize = 240 * 1024;
/** Time to wait for another program. Kept short, because a page may be blocked. */
const patience = 3000;
const managerPatience = 1000;

const plainText = "text/plain";
/** Other targets for plain text. */
const textNames = ["UTF8_STRING", "text/plain;charset=utf-8", "TEXT", "STRING"];
const atomType = 4;
const integerType = 19;

interface Reading {
  target: number;
  /**
   * Set once the owner has answered: from then on, every change of the inbox is a part of the data.
   */
  isAnnounced: boolean;
  readonly pieces: Buffer[];
  readonly silence: NodeJS.Timeout;
  finish(data: Buffer<ArrayBuffer> | null): void;
}

export async function createClipboardOperations(x: XConnection) {
  const { client, root } = x;
  const [clipboard, manager, targets, timestamp, multiple, incremental, pairs, saveTargets] =
    (await Promise.all(
      [
        "CLIPBOARD",
        "CLIPBOARD_MANAGER",
        "TARGETS",
        "TIMESTAMP",
        "MULTIPLE",
        "INCR",
        "ATOM_PAIR",
        "SAVE_TARGETS",
      ].map(x.atom),
    )) as [number, number, number, number, number, number, number, number];
  const [inbox, clock, nothing] = (await Promise.all(
    ["TAVRIX_CLIPBOARD", "TAVRIX_TIME", "NULL"].map(x.atom),
  )) as [number, number, number];

  const window = client.AllocID();
  const propertyChange = client.eventMask.PropertyChange ?? 0;
  client.CreateWindow(window, root, -10, -10, 1, 1, 0, 0, 0, 0, { eventMask: propertyChange });

  let owned = new Map<number, Blob>();
  let ownedSince = 0;
  let reading: Reading | null = null;
  let lastRead: Promise<unknown> = Promise.resolve();
  const clockWaiters: ((time: number) => void)[] = [];
  /** Transfers in progress, by window and property. */
  const sending = new Map<string, () => void>();

  /** Gets the server's time, which is required for taking the clipboard. */
  const readTime = () =>
    new Promise<number>((resolve) => {
      clockWaiters.push(resolve);
      client.ChangeProperty(2, window, clock, 31, 8, "");
    });

  async function takeInbox(): Promise<{ type: number; data: Buffer<ArrayBuffer> }> {
    return x.ask("GetProperty", 1, window, inbox, 0, 0, 0x1fffffff);
  }

  async function sendInPieces(requestor: number, property: number, type: number, data: Buffer) {
    const { myEventMasks } = await x.ask<{ myEventMasks: number }>(
      "GetWindowAttributes",
      requestor,
    );
    const key = `${requestor}:${property}`;
    let position = 0;
    sending.set(key, () => {
      const piece = data.subarray(position, position + pieceSize);
      position += piece.length;
      client.ChangeProperty(0, requestor, property, type, 8, piece);
      if (piece.length === 0) sending.delete(key);
    });
    client.ChangeWindowAttributes(requestor, { eventMask: myEventMasks | propertyChange });
    client.ChangeProperty(0, requestor, property, incremental, 32, [data.length]);
  }

  /** Returns false if the clipboard has no such target. */
  async function hand(requestor: number, property: number, target: number): Promise<boolean> {
    if (target === targets) {
      const known = [targets, timestamp, multiple, saveTargets, ...owned.keys()];
      client.ChangeProperty(0, requestor, property, atomType, 32, known);
    } else if (target === timestamp) {
      client.ChangeProperty(0, requestor, property, integerType, 32, [ownedSince]);
    } else if (target === saveTargets) {
      client.ChangeProperty(0, requestor, property, nothing, 32, []);
    } else {
      const content = owned.get(target);
      if (!content) return false;
      const data = Buffer.from(await content.arrayBuffer());
      if (data.length > pieceSize) await sendInPieces(requestor, property, target, data);
      else client.ChangeProperty(0, requestor, property, target, 8, data);
    }
    return true;
  }

  async function handSeveral(requestor: number, property: number) {
    const { data } = await x.ask<{ data: Buffer }>(
      "GetProperty",
      0,
      requestor,
      property,
      0,
      0,
      1000,
    );
    const list = readNumbers(data);
    for (let index = 0; index + 1 < list.length; index += 2) {
      const [target = 0, place = 0] = list.slice(index, index + 2);
      if (!(await hand(requestor, place, target))) list[index + 1] = 0;
    }
    client.ChangeProperty(0, requestor, property, pairs, 32, list);
  }

  async function answerRequest({ requestor, selection, target, property, time }: XEvent) {
    const place = property || target;
    let isHanded = selection === clipboard;
    if (isHanded && target === multiple) await handSeveral(requestor, place);
    else if (isHanded) isHanded = await hand(requestor, place, target);
    client.SendEvent(requestor, 0, 0, {
      name: "SelectionNotify",
      time,
      requestor,
      selection,
      target,
      property: isHanded ? place : 0,
    });
  }

  async function receive({ property }: XEvent, current: Reading) {
    if (!property) {
      current.finish(null);
      return;
    }
    const { type, data } = await takeInbox();
    if (type !== incremental) current.finish(data);
  }

  async function receivePiece(current: Reading) {
    current.silence.refresh();
    const { data } = await takeInbox();
    if (data.length > 0) current.pieces.push(data);
    else current.finish(Buffer.concat(current.pieces));
  }

  function handleProperty({ wid, atom, state, time }: XEvent) {
    const isDeleted = state === 1;
    if (wid !== window) {
      if (isDeleted) sending.get(`${wid}:${atom}`)?.();
    } else if (atom === clock) clockWaiters.shift()?.(time);
    else if (atom === inbox && !isDeleted && reading?.isAnnounced)
      receivePiece(reading).catch(() => reading?.finish(null));
  }

  x.onEvent((event) => {
    switch (event.name) {
      case "SelectionRequest":
        // The requesting window may have closed.
        if (event.owner === window) answerRequest(event).catch(() => {});
        break;
      case "SelectionClear":
        if (event.owner === window) owned = new Map();
        break;
      case "SelectionNotify":
        if (event.requestor !== window || reading?.target !== event.target) break;
        // Set immediately, because the first part can arrive together with the answer.
        reading.isAnnounced = true;
        receive(event, reading).catch(() => reading?.finish(null));
        break;
      case "PropertyNotify":
        handleProperty(event);
        break;
    }
  });

  async function convert(selection: number, target: number, time: number, silent: number) {
    return new Promise<Buffer<ArrayBuffer> | null>((resolve, reject) => {
      const silence = setTimeout(() => {
        reading = null;
        reject(new Error("The program that holds the clipboard doesn't answer."));
      }, silent);
      reading = {
        target,
        isAnnounced: false,
        pieces: [],
        silence,
        finish: (data) => {
          clearTimeout(silence);
          reading = null;
          resolve(data);
        },
      };
      client.ConvertSelection(window, selection, target, inbox, time);
    });
  }

  /** Reads one target after the other, because all answers use the same property. */
  function fetchFrom(selection: number, target: number, silent = patience) {
    const next = lastRead.then(async () => convert(selection, target, await readTime(), silent));
    lastRead = next.catch(() => {});
    return next;
  }

  async function fetchBlob(target: number): Promise<Blob | null> {
    const data = await fetchFrom(clipboard, target);
    return data && new Blob([data]);
  }

  const readOwner = (selection: number) => x.ask<number>("GetSelectionOwner", selection);

  async function readTargets(): Promise<number[]> {
    const owner = await readOwner(clipboard);
    if (owner === 0) return [];
    if (owner === window) return [...owned.keys()];
    return readNumbers((await fetchFrom(clipboard, targets)) ?? Buffer.alloc(0));
  }

  return {
    /** Replaces the clipboard's content. An empty record clears it. */
    writeClipboard: async (data: ClipboardData): Promise<void> => {
      const next = new Map<number, Blob>();
      for (const [type, content] of Object.entries(data)) {
        const names = type === plainText ? [type, ...textNames] : [type];
        for (const atom of await Promise.all(names.map(x.atom))) next.set(atom, content);
      }
      ownedSince = await readTime();
      client.SetSelectionOwner(window, clipboard, ownedSince);
      if ((await readOwner(clipboard)) !== window)
        throw new Error("Another program has just taken the clipboard.");
      owned = next;
    },

    /** Returns null when the clipboard has no such type. */
    readClipboard: async (type: string): Promise<Blob | null> => {
      const owner = await readOwner(clipboard);
      if (owner === 0) return null;
      if (owner === window) return owned.get(await x.atom(type)) ?? null;
      if (type !== plainText) return fetchBlob(await x.atom(type));
      // Older programs use other names than "text/plain".
      const offered = await readTargets();
      const names = await Promise.all(["UTF8_STRING", plainText, "STRING"].map(x.atom));
      const target = names.find((name) => offered.includes(name));
      return target === undefined ? null : fetchBlob(target);
    },

    readClipboardTypes: async (): Promise<string[]> => {
      const names = await Promise.all(
        (await readTargets()).map((atom) => x.ask<string>("GetAtomName", atom)),
      );
      const types = names.map((name) => (textNames.includes(name) ? plainText : name));
      return [...new Set(types)].filter((type) => type.includes("/"));
    },

    /** Hands the content to a clipboard manager, if there is one, before the program ends. */
    keepClipboard: async (): Promise<void> => {
      if (owned.size === 0 || (await readOwner(manager)) === 0) return;
      client.ChangeProperty(0, window, inbox, atomType, 32, [...owned.keys()]);
      await fetchFrom(manager, saveTargets, managerPatience);
    },
  };
}
