const EXTENSIONS_BY_ICON = {
  "sprite-file-pages": ["txt"],
  markdown: ["md"],
  "sprite-file-word": ["doc", "docx", "pages"],
  "sprite-file-excel": ["xls", "xlsx", "csv", "numbers"],
  "sprite-file-powerpoint": ["ppt", "pptx", "key"],
  "sprite-file-pdf": ["pdf"],
  "sprite-file-zip": ["zip", "7z", "rar"],
  disk: ["iso", "dmg"],
  windows: ["exe"],
  apple: ["app"],
  console: ["bat", "sh"],
  "sprite-file-media": ["avi", "mp4", "mkv", "mov", "wmv"],
  "file-music": ["ogg", "mp3", "wav", "wma", "aac"],
  "file-image": ["jpg", "jpeg", "png", "apng", "webp", "gif", "bmp", "psd", "tiff"],
  "file-xml": ["svg"],
  "language-cpp": ["cpp"],
  "language-c": ["c"],
  "language-php": ["php"],
  "language-javascript": ["js"],
  "language-css3": ["css"],
  "language-html5": ["html", "htm"],
  "language-typescript": ["ts"],
  "language-swift": ["swift"],
  "language-go": ["go"],
  "language-csharp": ["cs"],
  "language-python": ["py"],
};

const ICONS: ReadonlyMap<string, string> = new Map(
  Object.entries(EXTENSIONS_BY_ICON).flatMap(([icon, extensions]) =>
    extensions.map((extension) => [extension, icon] as const),
  ),
);

/** Returns the icon for a file name's extension. */
export default function mdiFileIcon(fileName: string): string {
  const [, extension = ""] = /\.([^.]*)$/.exec(fileName) ?? [];
  return ICONS.get(extension.toLowerCase()) ?? "file-outline";
}
