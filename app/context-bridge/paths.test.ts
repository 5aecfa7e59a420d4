/*
 * Runs the same paths through `createPaths` and through Node.js's `posix` and `win32` modules and
 * expects equal results, so Node.js defines what is right. Both sets of rules are tested on
 * whichever system runs the tests.
 */
import { posix, win32 } from "node:path";
import { expect, test } from "vitest";
import { createPaths } from "./paths";

const systems = [
  {
    name: "Linux and macOS",
    own: createPaths({ isWindows: false, workingFolder: process.cwd() }),
    node: posix,
    paths: [
      "/",
      "/a",
      "/a/b.txt",
      "/a/b/",
      "a/../b.tar.gz",
      "./.hidden",
      "../x",
      "",
      "..",
      "a//b/./c",
      "/../图片 1#.png",
      "/home/me/a\\b.txt",
    ],
  },
  {
    name: "Windows",
    own: createPaths({ isWindows: true, workingFolder: "C:\\work" }),
    node: win32,
    paths: [
      "C:\\",
      "C:\\a\\b.txt",
      "C:/a/b/",
      "a\\..\\b.tar.gz",
      ".\\.hidden",
      "..\\x",
      "\\a\\图片.png",
      "\\\\server\\share\\a.txt",
      "a/b\\c",
    ],
  },
];

test.each(systems)("paths are handled like on this system: $name", ({ own, node, paths }) => {
  for (const path of paths) {
    for (const operation of ["basename", "dirname", "extname", "isAbsolute"] as const) {
      // Operation and path are part of the compared values, so a failure shows which case it was.
      expect([operation, path, own[operation](path)]).toEqual([
        operation,
        path,
        node[operation](path),
      ]);
    }
    for (const other of ["c", "../c.txt", "./", ""]) {
      expect([path, other, own.join(path, other)]).toEqual([path, other, node.join(path, other)]);
      // Without a drive or share, `win32.resolve` depends on the real working folder of the test
      // process, not on "C:\work", so the results can't be compared.
      if (node === win32 && !/^(?:[A-Z]:|\\\\)/.test(path)) continue;
      expect(own.resolve(path, other)).toBe(node.resolve(path, other));
    }
  }
  expect(own.basename("a/b.txt", ".txt")).toBe("b");
});
