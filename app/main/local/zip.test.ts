import {
  existsSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { crc32 } from "node:zlib";
import { afterEach, beforeEach, expect, test } from "vitest";
import { extractZip } from "./zip";

interface Item {
  name: string;
  content?: string;
  mode?: number;
}

const LINK = 0o120777;
const FILE = 0o100644;

/** A ZIP archive without compression, with whatever names the test wants. */
function makeZip(items: readonly Item[]): Buffer {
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

let place = "";
beforeEach(() => {
  place = mkdtempSync(join(tmpdir(), "zip-"));
});
afterEach(() => rmSync(place, { recursive: true, force: true }));

async function unpack(items: readonly Item[]): Promise<string> {
  const archive = join(place, "archive.zip");
  writeFileSync(archive, makeZip(items));
  const dir = join(place, "target");
  await extractZip(archive, { dir });
  return dir;
}

test("an archive is unpacked whole, with rights and inner links", async () => {
  const dir = await unpack([
    { name: "应用/bin/run", content: "#!/bin/sh\n", mode: 0o100755 },
    { name: "应用/empty/", mode: 0o040755 },
    { name: "应用/current", content: "bin", mode: LINK },
    { name: "plain.txt", content: "text", mode: 0 },
  ]);
  expect(readFileSync(join(dir, "应用/current/run"), "utf8")).toBe("#!/bin/sh\n");
  expect(statSync(join(dir, "应用/bin/run")).mode & 0o111).not.toBe(0);
  expect(lstatSync(join(dir, "应用/current")).isSymbolicLink()).toBe(true);
  expect(readdirSync(join(dir, "应用"))).toContain("empty");
  expect(readFileSync(join(dir, "plain.txt"), "utf8")).toBe("text");
});

test.each([
  ["a name with ..", [{ name: "../escaped", content: "x" }]],
  ["an absolute name", [{ name: "/tmp/escaped", content: "x" }]],
  ["a name with ..\\", [{ name: "a\\..\\..\\escaped", content: "x" }]],
  ["a link that leads out", [{ name: "out", content: "..", mode: LINK }]],
  ["an absolute link", [{ name: "out", content: "/etc", mode: LINK }]],
  [
    "a link that leads out through another",
    [
      { name: "a/b/up", content: "../..", mode: LINK },
      { name: "out", content: "a/b/up/..", mode: LINK },
    ],
  ],
  [
    "a link below another",
    [
      { name: "a/b/up", content: "../..", mode: LINK },
      { name: "a/b/up/out", content: "..", mode: LINK },
    ],
  ],
  [
    "a file written through a link",
    [
      { name: "out", content: "..", mode: LINK },
      { name: "out/escaped", content: "x" },
    ],
  ],
])("an archive may not reach out of its folder: %s", async (_, items: Item[]) => {
  await expect(unpack(items)).rejects.toThrow();
  expect(existsSync(join(place, "escaped"))).toBe(false);
  expect(existsSync(join(place, "target", "out", "archive.zip"))).toBe(false);
});

test("what is no archive is refused", async () => {
  const archive = join(place, "text.zip");
  writeFileSync(archive, "no archive at all, only a text of some length");
  await expect(extractZip(archive, { dir: join(place, "target") })).rejects.toThrow();
});
