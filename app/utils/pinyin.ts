/**
 * Spellings for searching names: "zhangsan" and "zs" find 张三, "huong" finds Hương. The Chinese
 * dictionary is large, so it is loaded with the first Chinese text.
 */
type Converter = typeof import("pinyin-pro");

let converter: Converter | undefined;
let loading: Promise<void> | undefined;

/** Loads the dictionary. Await this if spellings are needed immediately. */
export function loadPinyin(): Promise<void> {
  loading ??= import("pinyin-pro").then(
    (module) => {
      converter = module;
    },
    (error: unknown) => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

const CHINESE = /\p{Script=Han}/u;
const PARTS = /\p{Script=Han}+|[^\p{Script=Han}\s]+\s*|\s+/gu;

/**
 * Texts up to this length are read as names, in which some characters are pronounced differently.
 */
const LONGEST_NAME = 4;

const MARKED_LETTER = /(\p{Script=Latin})\p{M}+/gu;

/** Removes diacritics, which many people omit when searching. */
const dropMarks = (text: string): string =>
  text.normalize("NFD").replace(MARKED_LETTER, "$1").normalize("NFC").replace(/[Đđ]/g, "d");

function spell(part: string): readonly string[] {
  if (!converter || !CHINESE.test(part)) return [dropMarks(part)];
  const surname = part.length <= LONGEST_NAME ? "head" : "off";
  return converter.pinyin(part, { toneType: "none", type: "array", v: true, surname });
}

/**
 * Returns the full spelling and the initials. Chinese texts give an empty text until the dictionary
 * is loaded, so callers must not cache empty results.
 */
export default function pinyin(text: unknown, separator = " "): string {
  if (typeof text !== "string" || text === "") return "";
  if (!converter && CHINESE.test(text)) {
    loadPinyin().catch((error: unknown) =>
      console.warn("The pinyin dictionary is missing.", error),
    );
    return "";
  }
  const syllables = (text.match(PARTS) ?? []).flatMap(spell);
  const initials = syllables.map(([initial = ""]) => initial).join("");
  return `${syllables.join("")}${separator}${initials}`.toLowerCase();
}
