/** Decodes escaped letters; servers may accept them in a path. */
const unescapeLetters = (path: string): string =>
  path.replace(/%([4-7][\da-f])/gi, (_, code: string) =>
    String.fromCharCode(Number.parseInt(code, 16)),
  );

/** Whether an address has the path from which chat servers send files. */
export const isFileDownload = (url: string): boolean =>
  URL.canParse(url) && /^\/+filedownload\b/i.test(unescapeLetters(new URL(url).pathname));
