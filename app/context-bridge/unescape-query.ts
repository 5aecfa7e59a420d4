/** Like `decodeURIComponent`, but keeps malformed escapes instead of throwing. */
export function unescapeQuery(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    const bytes = new TextEncoder().encode(text);
    const decoded: number[] = [];
    for (let index = 0; index < bytes.length; index++) {
      const match = /^%([\da-f]{2})$/i.exec(String.fromCharCode(...bytes.slice(index, index + 3)));
      if (match) index += 2;
      decoded.push(match ? Number.parseInt(match[1] ?? "", 16) : (bytes[index] ?? 0));
    }
    return new TextDecoder().decode(Uint8Array.from(decoded));
  }
}
