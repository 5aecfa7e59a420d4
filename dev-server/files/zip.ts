import { crc32 } from "node:zlib";

export interface ZipItem {
  name: string;
  content?: string;
  mode?: number;
}

export const LINK = 0o120777;
const FILE = 0o100644;

/** Creates an uncompressed ZIP archive. Names aren't checked, so that tests can use unsafe ones. */
export function makeZip(items: readonly ZipItem[]): Buffer {
  const files: Buffer[] = [];
  const folder: Buffer[] = [];
  let offset = 0;
  for (const { name, content = "", mode = FILE } of items) {
    const [nameBytes, data] = [Buffer.from(name), Buffer.from(content)];
    const facts = Buffer.alloc(26);
    facts.writeUInt16LE(20, 0);
    facts.writeUInt16LE(0x800, 2);
    facts.writeUInt32LE(crc32(data), 10);
    facts.writeUInt32LE(data.length, 14);
    facts.writeUInt32LE(data.length, 18);
    facts.writeUInt16LE(nameBytes.length, 22);
    const file = Buffer.concat([Buffer.from("PK\x03\x04"), facts, nameBytes, data]);
    const rest = Buffer.alloc(14);
    rest.writeUInt32LE((mode << 16) >>> 0, 6);
    rest.writeUInt32LE(offset, 10);
    folder.push(Buffer.from("PK\x01\x02\x14\x03", "latin1"), facts, rest, nameBytes);
    files.push(file);
    offset += file.length;
  }
  const entries = Buffer.concat(folder);
  const end = Buffer.alloc(18);
  end.writeUInt16LE(items.length, 4);
  end.writeUInt16LE(items.length, 6);
  end.writeUInt32LE(entries.length, 8);
  end.writeUInt32LE(offset, 12);
  return Buffer.concat([...files, entries, Buffer.from("PK\x05\x06"), end]);
}
