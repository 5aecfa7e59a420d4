/** The operating system's path functions, implemented in the page to avoid synchronous calls. */

export interface PathRules {
  isWindows: boolean;
  /** Relative paths resolve against this folder. */
  workingFolder: string;
}

interface ParsedPath {
  /** "C:" or "\\server\share" on Windows, else empty. */
  device: string;
  /**
   * True for a share even without a further separator. "C:a" has a device but is not absolute.
   */
  isAbsolute: boolean;
  /** The path after the device and the root separator. */
  rest: string;
}

/** Resolves "." and ".." segments. An absolute path can't leave its root. */
function walk(steps: readonly string[], isAbsolute: boolean): string[] {
  // Relative "a/../../b" becomes "../b", because a ".." with nothing left to remove is kept. With
  // an absolute path it is dropped, which leaves "b".
  const way: string[] = [];
  for (const step of steps) {
    if (step === "" || step === ".") continue;
    if (step !== "..") way.push(step);
    else if (way.length > 0 && way.at(-1) !== "..") way.pop();
    else if (!isAbsolute) way.push("..");
  }
  return way;
}

export function createPaths({ isWindows, workingFolder }: PathRules) {
  const separator = isWindows ? "\\" : "/";
  const separators = isWindows ? /[\\/]/ : /\//;
  const endSeparators = isWindows ? /[\\/]+$/ : /\/+$/;
  // Matches a drive, or two separators followed by server and share. On other systems it matches
  // the empty text, so the device is empty there.
  const device = isWindows ? /^(?:[a-z]:|[\\/]{2}[^\\/]+[\\/]+[^\\/]+)/i : /^/;

  function parse(path: string): ParsedPath {
    const name = device.exec(path)?.[0] ?? "";
    const after = path.slice(name.length);
    // A drive such as "C:" has exactly two characters, so a longer match is a share. Its
    // separators are unified below: "//server/share" becomes "\\server\share".
    const isShare = name.length > 2;
    const hasRoot = separators.test(after.charAt(0));
    return {
      device: isShare
        ? `\\\\${name
            .slice(2)
            .split(/[\\/]+/)
            .join("\\")}`
        : name,
      isAbsolute: hasRoot || isShare,
      rest: hasRoot ? after.slice(1) : after,
    };
  }

  // Keeps a trailing separator, as in "a/../b/", which becomes "b/". An empty relative path
  // becomes ".".
  function normalize(path: string): string {
    const parsed = parse(path);
    const root = parsed.device + (parsed.isAbsolute ? separator : "");
    const way = walk(parsed.rest.split(separators), parsed.isAbsolute).join(separator);
    // Without this case the root "/" would become "/.".
    if (way === "" && parsed.isAbsolute) return root;
    return root + (way || ".") + (endSeparators.test(parsed.rest) ? separator : "");
  }

  const isAbsolute = (path: string): boolean => parse(path).isAbsolute;

  // Empty parts are dropped first, since a leading one would otherwise turn a relative path into
  // an absolute one.
  function join(...parts: string[]): string {
    return normalize(parts.filter((part) => part !== "").join(separator));
  }

  // Applies the parts from left to right, starting at the working folder. With "/w", the parts "a"
  // and "../b" give "w/a/../b" and finally "/w/b". Trailing separators are lost.
  function resolve(...parts: string[]): string {
    let result = parse(workingFolder);
    for (const part of parts) {
      const next = parse(part);
      const isOtherDevice =
        next.device !== "" && next.device.toLowerCase() !== result.device.toLowerCase();
      // An absolute part, or one on another drive, replaces the path so far. A part with only a
      // root keeps the device: "\a" after "C:\work" gives "C:\a".
      result = {
        device: next.device || result.device,
        isAbsolute: true,
        rest: next.isAbsolute || isOtherDevice ? next.rest : result.rest + separator + next.rest,
      };
    }
    return result.device + separator + walk(result.rest.split(separators), true).join(separator);
  }

  /** The last segment, without `ending` if it has that ending. */
  function basename(path: string, ending = ""): string {
    const { rest } = parse(path);
    const name = rest.replace(endSeparators, "").split(separators).at(-1) ?? "";
    // A name that equals the ending is kept whole. The check for an empty ending is needed because
    // `slice(0, -0)` would return an empty text.
    return ending !== "" && name !== ending && name.endsWith(ending)
      ? name.slice(0, -ending.length)
      : name;
  }

  function dirname(path: string): string {
    const parsed = parse(path);
    // Cut from the original path, so the root keeps its spelling: "C:/a" gives "C:/".
    const root = path.slice(0, path.length - parsed.rest.length);
    const name = parsed.rest.replace(endSeparators, "").split(separators).at(-1) ?? "";
    const folder = parsed.rest
      .replace(endSeparators, "")
      .slice(0, name === "" ? undefined : -name.length)
      .replace(endSeparators, "");
    // For "/a/b/" this is "/" and "a". For "b.txt" both are empty, which gives ".".
    return root + folder || ".";
  }

  /** The extension with its dot; ".hidden" has none. */
  function extname(path: string): string {
    const name = basename(path);
    const dot = name.lastIndexOf(".");
    // The last dot counts, so "b.tar.gz" gives ".gz". The name ".." needs its own check, because
    // its last dot is at index 1.
    return dot > 0 && name !== ".." ? name.slice(dot) : "";
  }

  return { basename, dirname, extname, isAbsolute, join, resolve };
}
