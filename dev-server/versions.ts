/** Compares versions like "6.0.beta", "7.2" and "8.0.1". A pre-release comes before its release. */
export function compareVersions(a: string, b: string): number {
  const left = parts(a);
  const right = parts(b);
  for (let at = 0; at < Math.max(left.length, right.length); at++) {
    const difference = (left[at] ?? 0) - (right[at] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

/**
 * Gives four numbers, the last being -1 for a pre-release. "6.0.beta" becomes [6, 0, 0, -1] and
 * "6.0" becomes [6, 0, 0, 0], so the beta comes first; "6.0.1" is later than both.
 */
function parts(version: string): number[] {
  const [numbers = "", ...label] = version.toLowerCase().split(/[.-]?(?=[a-z])/);
  const [major = 0, minor = 0, patch = 0] = numbers.split(".").map(Number);
  return [major, minor, patch, label.length > 0 ? -1 : 0];
}
