/** The `clipboard` module. An item can have several formats. */
import type * as Electron from "electron";
import { app } from "./app";
import type { Calls } from "./electron-types";
import { x11 } from "./x11/client";

type Content = string | Blob | Promise<string | Blob>;

export class ClipboardItem {
  readonly types: string[];
  readonly #read: (type: string) => Promise<Content>;

  /** @param read loads the content of a type on request */
  constructor(
    items: Record<string, Content>,
    read: (type: string) => Promise<Content> = async (type) => items[type] ?? "",
  ) {
    this.types = Object.keys(items);
    this.#read = read;
  }

  async getType(type: string): Promise<Blob> {
    if (!this.types.includes(type)) throw new Error(`The type '${type}' was not found.`);
    const content = await this.#read(type);
    return content instanceof Blob ? content : new Blob([content], { type });
  }
}

/** Some programs copy HTML as UTF-16 with a byte order mark. */
export function decodeText(data: Uint8Array): string {
  const isWide = data[0] === 0xff && data[1] === 0xfe;
  return new TextDecoder(isWide ? "utf-16le" : "utf-8").decode(data);
}

async function readType(type: string): Promise<Content> {
  const data = await x11.call("readClipboard", type);
  if (!data) throw new Error(`The type '${type}' was not found.`);
  return type.startsWith("text/") ? decodeText(await data.bytes()) : data.slice(0, data.size, type);
}

async function write(items: ClipboardItem[]): Promise<void> {
  const formats = items.flatMap((item) => item.types.map((type) => ({ item, type })));
  const contents = await Promise.all(
    formats.map(async ({ item, type }) => [type, await item.getType(type)] as const),
  );
  await x11.call("writeClipboard", Object.fromEntries(contents));
  keepAfterQuitting();
}

let isKept = false;

/**
 * The clipboard's content is lost when the program ends, unless a clipboard manager takes it over.
 */
function keepAfterQuitting() {
  if (isKept) return;
  isKept = true;
  app.once("quit", () => {
    try {
      x11.callSync("keepClipboard");
    } catch (error) {
      console.warn("The clipboard's content is lost:", error);
    }
  });
}

export const clipboard = {
  read: async (): Promise<ClipboardItem[]> => {
    const types = await x11.call("readClipboardTypes");
    if (types.length === 0) return [];
    return [new ClipboardItem(Object.fromEntries(types.map((type) => [type, ""])), readType)];
  },
  readText: async (): Promise<string> => {
    const data = await x11.call("readClipboard", "text/plain");
    return data ? decodeText(await data.bytes()) : "";
  },
  write,
  writeText: (text: string): Promise<void> => write([new ClipboardItem({ "text/plain": text })]),
} satisfies Calls<Pick<Electron.Clipboard, "read" | "readText" | "writeText">> & {
  write: unknown;
};
