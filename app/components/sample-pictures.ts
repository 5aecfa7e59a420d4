/**
 * Creates an SVG picture of any size for samples and tests. It isn't symmetrical, so that rotations
 * are visible.
 */
export function drawPicture(width: number, height: number): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 100 100" preserveAspectRatio="none"><rect width="100" height="100" fill="#cfe3ea"/><circle cx="74" cy="26" r="10" fill="#e9b44c"/><path d="M0 70 30 38 58 72 78 54 100 78V100H0Z" fill="#0d6880"/><path d="M0 84 40 66 100 90V100H0Z" fill="#1a363f"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
