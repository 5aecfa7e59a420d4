import { compareVersions as comparePrecedence } from "compare-versions";

/** Matches incomplete versions of servers, packages and extensions, such as "6.0.beta" or "9.0". */
const VERSION_PATTERN = /^(\d+)(\.\d+)?(\.\d+)?[.\-+\s]?([a-z]+)?(\.?\d+)?/i;

/** Converts to a semantic version: "6.0.beta" becomes "6.0.0-beta". */
export const formatVersion = (version: string): string =>
  version.replace(
    VERSION_PATTERN,
    (_, major: string, minor = ".0", patch = ".0", label = "", build = "") => {
      const release = `${major}${minor}${patch}`;
      if (!label && !build) return release;
      if (!build) return `${release}-${label}`;
      return `${release}-${label || "build"}${build.startsWith(".") ? "" : "."}${build}`;
    },
  );

/** Returns a short form for users: "3.0.0-beta.4" becomes "3.0.beta4". */
export const simplifyVersion = (version: string): string =>
  version.replace(
    VERSION_PATTERN,
    (_, major: string, minor = ".0", patch = ".0", label = "", build = "") => {
      const release = `${major}${minor}${patch === ".0" ? "" : patch}`;
      if (!label && !build) return release;
      return `${release}.${label || "build"}${build.replace(".", "")}`;
    },
  );

/** The part that is compared. Additions such as "(build 3)" are ignored. */
const COMPARABLE_PART = /^\d+\.\d+\.\d+(?:-[a-z\d-]+(?:\.[a-z\d-]+)*)?/i;

/**
 * Returns 1 if `a` is later, -1 if it is earlier, and 0 if both are equal. An invalid version is
 * earlier than any other.
 */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [first, second] = [a, b].map((text) => COMPARABLE_PART.exec(formatVersion(text))?.[0]);
  if (first && second) return comparePrecedence(first, second);
  if (first || second) return first ? 1 : -1;
  if (a === b) return 0;
  return a > b ? 1 : -1;
}

const version = { compareVersions, formatVersion, simplifyVersion };

export default version;
