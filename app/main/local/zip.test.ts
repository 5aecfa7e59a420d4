/*
 * Builds small archives with makeZip, unpacks them with extractZip and checks what reached the
 * disk. Each test gets its own temporary folder, in which the archive lies beside the target
 * folder, so an entry that climbs one level would land next to the archive. Most cases go through
 * a shared helper, while the oversized and the invalid archive are written by hand because makeZip
 * wouldn't produce them.
 */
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
import { LINK, makeZip, type ZipItem } from "@dev-server/files/zip";
import { afterEach, beforeEach, expect, test } from "vitest";
import { extractZip } from "./zip";

let place = "";
beforeEach(() => {
  place = mkdtempSync(join(tmpdir(), "zip-"));
});
afterEach(() => rmSync(place, { recursive: true, force: true }));

/**
 * A rejection of extractZip passes through to the caller, so the tests can expect either the
 * unpacked folder or an error.
 */
async function unpack(items: readonly ZipItem[]): Promise<string> {
  const archive = join(place, "archive.zip");
  writeFileSync(archive, makeZip(items));
  const dir = join(place, "target");
  await extractZip(archive, { dir });
  return dir;
}

test("an archive is unpacked completely, with permissions and internal links", async () => {
  const dir = await unpack([
    { name: "应用/bin/run", content: "#!/bin/sh\n", mode: 0o100755 },
    { name: "应用/empty/", mode: 0o040755 },
    { name: "应用/current", content: "bin", mode: LINK },
    { name: "plain.txt", content: "text", mode: 0 },
  ]);
  // The path goes through the link, whose target "bin" is relative to its own folder. It therefore
  // resolves to 应用/bin/run and proves the file and the link at once.
  expect(readFileSync(join(dir, "应用/current/run"), "utf8")).toBe("#!/bin/sh\n");
  // One execute bit is enough, because the umask of the user may clear some of the others.
  expect(statSync(join(dir, "应用/bin/run")).mode & 0o111).not.toBe(0);
  // lstatSync looks at the link itself, where statSync would follow it and report the folder.
  expect(lstatSync(join(dir, "应用/current")).isSymbolicLink()).toBe(true);
  expect(readdirSync(join(dir, "应用"))).toContain("empty");
  // Mode 0 carries no permissions, so extractZip falls back to 0o666. Without that, the file would
  // be created unreadable for a normal user.
  expect(readFileSync(join(dir, "plain.txt"), "utf8")).toBe("text");
});

test.each([
  ["a name with ..", [{ name: "../escaped", content: "x" }]],
  ["an absolute name", [{ name: "/tmp/escaped", content: "x" }]],
  ["a name with ..\\", [{ name: "a\\..\\..\\escaped", content: "x" }]],
  ["a link to a folder outside", [{ name: "out", content: "..", mode: LINK }]],
  ["an absolute link", [{ name: "out", content: "/etc", mode: LINK }]],
  [
    "a link to a folder outside, through another link",
    [
      { name: "a/b/up", content: "../..", mode: LINK },
      { name: "out", content: "a/b/up/..", mode: LINK },
    ],
  ],
  [
    "a link inside of a linked folder",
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
])("an archive can't write outside of its folder: %s", async (_, items: ZipItem[]) => {
  await expect(unpack(items)).rejects.toThrow();
  // Seen from the target folder, "../escaped" is this path, and so is "out/escaped" if "out" is a
  // link to "..".
  expect(existsSync(join(place, "escaped"))).toBe(false);
  // If "out" still led to the parent folder, the archive itself would be visible through it. In
  // the case with two links, "a/b/up" leads to the target folder, so "a/b/up/.." is its parent,
  // although the text alone looks like "a/b".
  expect(existsSync(join(place, "target", "out", "archive.zip"))).toBe(false);
});

test("an archive that would fill the disk is rejected before anything is written", async () => {
  const archive = join(place, "bomb.zip");
  const content = makeZip([{ name: "bomb", content: "x" }]);
  // The method "deflate" and the unpacked size in the archive's directory.
  const entry = content.indexOf("PK\u0001\u0002");
  // A stored entry must have equal packed and unpacked sizes, or yauzl refuses it with another
  // error. As "deflate", the false size reaches the check of extractZip.
  content.writeUInt16LE(8, entry + 10);
  // The size is above the limit of 2 ** 31, which is 2,147,483,648, and still fits into the
  // unsigned 32-bit field.
  content.writeUInt32LE(3_000_000_000, entry + 24);
  writeFileSync(archive, content);
  const dir = join(place, "target");
  await expect(extractZip(archive, { dir })).rejects.toThrow("too large");
  // extractZip creates the folder before it reads the archive, so the folder exists but has to be
  // empty.
  expect(readdirSync(dir)).toEqual([]);
});

test("the target of a link can't fill the memory", async () => {
  // 5000 bytes exceed the 4096 allowed for the target of a link but are far below the limit for
  // the whole archive, so only the rule for links can reject this.
  const link = { name: "link", content: "x".repeat(5000), mode: LINK };
  await expect(unpack([link])).rejects.toThrow("too large");
});

test("a file that isn't an archive is rejected", async () => {
  const archive = join(place, "text.zip");
  writeFileSync(archive, "no archive at all, only a text of some length");
  await expect(extractZip(archive, { dir: join(place, "target") })).rejects.toThrow();
});
