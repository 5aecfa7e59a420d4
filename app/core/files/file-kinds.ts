/** Category and preview type of files, by extension. */

const words = (text: string): ReadonlySet<string> => new Set(text.split(" "));

/**
 * Lookups take the first kind that lists the extension, so an extension added to two kinds would
 * count only for the earlier one. Entries must be lower case, because extensions are converted
 * before they are looked up.
 */
export const CATEGORIES = {
  doc: words("doc docx ppt pptx xls xlsx key page number pdf txt md rtf wps html htm chtml epub"),
  image: words("jpg jpeg sketch psd png apng webp gif tiff ico icns svg bmp"),
  media: words("mp4 webm ogm ogv avi mp3 avm ogg opus"),
  program: words("js exe app dmg msi bat sh"),
} as const;
export type FileCategory = keyof typeof CATEGORIES | "other";

/**
 * Independent of the categories: "js" is a program there but code here, and "psd" is an image
 * there but has no preview type.
 */
export const PREVIEW_TYPES = {
  image: words("jpg jpeg png apng webp gif ico icns svg bmp"),
  video: words("mp4 webm ogm ogv avi"),
  audio: words("mp3 avm ogg opus"),
  pdf: words("pdf"),
  doc: words("doc docx"),
  ppt: words("ppt pptx"),
  xls: words("xls xlsx"),
  text: words("txt"),
  markdown: words("md"),
  html: words("html htm"),
  code: words(
    "js jsx css php go ini java py json cpp c cs swift sh xml yaml ts tsx less scss dart rb sql kt diff",
  ),
  mindMap: words("mm"),
} as const;
export type PreviewType = keyof typeof PREVIEW_TYPES;

const findKind = <Kind extends string>(
  kinds: Readonly<Record<Kind, ReadonlySet<string>>>,
  extension: string,
): Kind | undefined => (Object.keys(kinds) as Kind[]).find((kind) => kinds[kind].has(extension));

/** Returns the extension with its original case, or an empty text. */
export const getExtension = (name: unknown): string =>
  typeof name === "string" && name.includes(".") ? name.slice(name.lastIndexOf(".") + 1) : "";

/**
 * "PNG" gives "image". An unlisted or empty extension gives "other", so callers needn't handle a
 * missing category.
 */
export const findCategory = (extension: string): FileCategory =>
  findKind(CATEGORIES, extension.toLowerCase()) ?? "other";

/**
 * Unlike the category, an unknown type stays undefined, which callers can test as "no viewer".
 */
export const findPreviewType = (extension: string): PreviewType | undefined =>
  findKind(PREVIEW_TYPES, extension.toLowerCase());
