/** Reads the monitors of the desktop. */
import type { XConnection } from "./connection";
import type { Tell } from "./news";

export interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** In device pixels. */
export interface Monitor extends Area {
  /** Stays the same while the monitor is connected. Also used in the ids of capture sources. */
  id: number;
  name: string;
  isPrimary: boolean;
  /** The area without panels and docks. */
  workArea: Area;
}

export interface Desktop {
  /** The primary monitor comes first. */
  monitors: Monitor[];
  /** Device pixels per CSS pixel. */
  scaleFactor: number;
}

interface RandR {
  majorOpcode: number;
}

const getMonitors = 42;
const ordinaryDensity = 96;
/** Several events arrive for each change. */
const settleTime = 100;

export function intersect(one: Area, other: Area): Area {
  const x = Math.max(one.x, other.x);
  const y = Math.max(one.y, other.y);
  const right = Math.min(one.x + one.width, other.x + other.width);
  const bottom = Math.min(one.y + one.height, other.y + other.height);
  return { x, y, width: Math.max(0, right - x), height: Math.max(0, bottom - y) };
}

export function createDisplayOperations(x: XConnection, tell: Tell = () => {}) {
  const { client, root } = x;
  const randr = x.extension<RandR>("randr").catch(() => null);

  /** The `x11` package lacks this request. */
  function requestMonitors({ majorOpcode }: RandR): Promise<Buffer> {
    return new Promise((resolve, reject) => {
      const request = Buffer.alloc(12);
      request[0] = majorOpcode;
      request[1] = getMonitors;
      request.writeUInt16LE(3, 2);
      request.writeUInt32LE(root, 4);
      request[8] = 1;
      client.seq_num++;
      client.pack_stream.put(request);
      client.replies[client.seq_num] = [
        (reply: Buffer) => reply,
        (error: Error | null, reply: Buffer) => {
          if (error) reject(error);
          else resolve(reply);
          return true;
        },
      ];
      client.pack_stream.submit(true);
    });
  }

  async function readMonitors(): Promise<Omit<Monitor, "workArea">[]> {
    const extension = await randr;
    const reply = extension ? await requestMonitors(extension).catch(() => null) : null;
    const monitors: Omit<Monitor, "workArea">[] = [];
    const count = reply?.readUInt32LE(4) ?? 0;
    for (let offset = 24; reply && monitors.length < count; ) {
      const id = reply.readUInt32LE(offset);
      monitors.push({
        id,
        name: await x.ask<string>("GetAtomName", id),
        isPrimary: reply[offset + 4] === 1,
        x: reply.readInt16LE(offset + 8),
        y: reply.readInt16LE(offset + 10),
        width: reply.readUInt16LE(offset + 12),
        height: reply.readUInt16LE(offset + 14),
      });
      offset += 24 + 4 * reply.readUInt16LE(offset + 6);
    }
    if (monitors.length > 0) return monitors;
    const { width, height } = await x.ask<Area>("GetGeometry", root);
    return [{ id: 0, name: "screen", isPrimary: true, x: 0, y: 0, width, height }];
  }

  /** The window manager reports one area for all monitors together. */
  async function readWorkArea(): Promise<Area | null> {
    const [areas, [desktop = 0]] = await Promise.all([
      x.readNumbers(root, "_NET_WORKAREA"),
      x.readNumbers(root, "_NET_CURRENT_DESKTOP"),
    ]);
    const [left, top, width, height] = areas.slice(desktop * 4, desktop * 4 + 4);
    if (left === undefined || top === undefined || !width || !height) return null;
    return { x: left, y: top, width, height };
  }

  async function readScaleFactor(): Promise<number> {
    const resources = (await x.readProperty(root, "RESOURCE_MANAGER")).data.toString();
    const density = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1]);
    return density > 0 ? density / ordinaryDensity : 1;
  }

  async function readDesktop(): Promise<Desktop> {
    const [monitors, workArea, scaleFactor] = await Promise.all([
      readMonitors(),
      readWorkArea(),
      readScaleFactor(),
    ]);
    const described = monitors.map((monitor) => ({
      ...monitor,
      workArea: intersect(monitor, workArea ?? monitor),
    }));
    return {
      monitors: described.sort((one, other) => Number(other.isPrimary) - Number(one.isPrimary)),
      scaleFactor,
    };
  }

  const tellDesktop = async () => tell("displays", await readDesktop());

  let settling: NodeJS.Timeout | undefined;
  x.onEvent(({ name, wid1 }) => {
    if (name !== "ConfigureNotify" || wid1 !== root) return;
    clearTimeout(settling);
    settling = setTimeout(() => {
      // Fails when the connection to the X server is lost.
      tellDesktop().catch(() => {});
    }, settleTime);
  });

  return {
    readDesktop,

    /** Older versions of Xwayland lack the extension, but name their monitors like this. */
    isBehindWayland: async (): Promise<boolean> => {
      const { present } = await x.ask<{ present: number }>("QueryExtension", "XWAYLAND");
      if (present) return true;
      return (await readMonitors()).some(({ name }) => name.startsWith("XWAYLAND"));
    },

    /** Starts reporting changes of the displays, and reports those from just before. */
    watchDisplays: (): Promise<void> => {
      x.watchRoot(x.client.eventMask.StructureNotify ?? 0);
      return tellDesktop();
    },

    /** The pointer's position in CSS pixels. */
    readPointer: async (): Promise<{ x: number; y: number }> => {
      const [{ rootX, rootY }, factor] = await Promise.all([
        x.ask<{ rootX: number; rootY: number }>("QueryPointer", root),
        readScaleFactor(),
      ]);
      return { x: Math.round(rootX / factor), y: Math.round(rootY / factor) };
    },
  };
}
