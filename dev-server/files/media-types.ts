const TYPES: Readonly<Record<string, string>> = {
  png: "image/png",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  gif: "image/gif",
  webp: "image/webp",
  svg: "image/svg+xml",
  bmp: "image/bmp",
  ico: "image/x-icon",
  mp4: "video/mp4",
  webm: "video/webm",
  ogv: "video/ogg",
  mp3: "audio/mpeg",
  ogg: "audio/ogg",
  opus: "audio/ogg",
  pdf: "application/pdf",
  json: "application/json",
  zip: "application/zip",
  html: "text/html; charset=utf-8",
  htm: "text/html; charset=utf-8",
};

const TEXTS = "txt md csv log js ts tsx jsx css py go java c cpp sh xml yaml sql diff mm".split(
  " ",
);

export function mediaType(fileName: string): string {
  const extension = fileName.split(".").at(-1)?.toLowerCase() ?? "";
  if (TEXTS.includes(extension)) return "text/plain; charset=utf-8";
  return TYPES[extension] ?? "application/octet-stream";
}
