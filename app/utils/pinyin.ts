/**
 * Names as they are typed in a hurry: "zhangsan" or "zs" finds 张三, "huong" finds Hương. The Chinese
 * dictionary is large and is fetched when the first Chinese text asks for it.
 */
type Converter = typeof import("pinyin-pro");

let converter: Converter | undefined;
let loading: Promise<void> | undefined;

/** Fetches the dictionary; whoever needs a spelling right away waits for this first. */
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

/** So few characters are likely a person's name, where some are read in another way. */
const LONGEST_NAME = 4;

const MARKED_LETTER = /(\p{Script=Latin})\p{M}+/gu;

/** Vietnamese and many others leave the marks out when they search. */
const dropMarks = (text: string): string =>
  text.normalize("NFD").replace(MARKED_LETTER, "$1").normalize("NFC").replace(/[Đđ]/g, "d");

function spell(part: string): readonly string[] {
  if (!converter || !CHINESE.test(part)) return [dropMarks(part)];
  const surname = part.length <= LONGEST_NAME ? "head" : "off";
  return converter.pinyin(part, { toneType: "none", type: "array", v: true, surname });
}

/**
 * The full spelling and the initials. Until the dictionary is there, a Chinese text gives an empty
 * one: who keeps spellings keeps only those that aren't empty and asks again.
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
