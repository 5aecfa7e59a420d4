/**
 * Emoji travel as characters or as shortnames (":cry:") and are shown as pictures, or as characters
 * where the settings say so.
 */
import config from "@/config";
import { type EmojiTable, type FoundEmoji, replaceEmoji } from "./emoji-search";

/** Until it is there, every text stays as it is. */
let table: EmojiTable = { emojiList: {}, altShortNames: {}, shortnameLookup: {} };
let loading: Promise<void> | undefined;

/** Fetches the table of emoji. It is large, so whoever draws texts waits for it, not the whole window. */
export function loadEmoji(): Promise<void> {
  loading ??= import("emoji-toolkit").then(
    ({ default: toolkit }) => {
      table = toolkit;
    },
    (error: unknown) => {
      loading = undefined;
      throw error;
    },
  );
  return loading;
}

const toCharacters = ({ uc_full }: Pick<FoundEmoji, "uc_full">): string =>
  String.fromCodePoint(...uc_full.split("-").map((point) => Number.parseInt(point, 16)));

const emojiToolkit = {
  get emojiList(): EmojiTable["emojiList"] {
    return table.emojiList;
  },
  toShort: (text: string): string =>
    replaceEmoji(text, table, "characters", ({ shortname }) => shortname),
  shortnameToUnicode: (text: string): string =>
    replaceEmoji(text, table, "shortnames", toCharacters),
};
export default emojiToolkit;

/** The class of every emoji picture. The toolkit writes it, stylesheets and summaries look for it. */
export const EMOJI_PICTURE_CLASS = "joypixels";

/** Newer than the picture set: these are always shown as characters. */
const WITHOUT_PICTURE =
  /^:(?:(?:men|women|people)_(?:with_bunny_ears|wrestling)_tone\d(?:_tone\d)?|people_with_bunny_ears|ballet_dancer(?:_tone\d)?|distorted_face|fight_cloud|hairy_creature|landslide|orca|treasure_chest|trombone|(?:asterisk|pound)_symbol|digit_\w+):$/;

const canonicalShortname = (shortname: string): string =>
  table.altShortNames[shortname] ?? shortname;

export const hasEmojiPicture = (shortname: string): boolean =>
  !WITHOUT_PICTURE.test(canonicalShortname(shortname));

function drawEmoji(emoji: FoundEmoji): string {
  const { shortname, uc_base } = emoji;
  const characters = toCharacters(emoji);
  if (WITHOUT_PICTURE.test(shortname)) return characters;
  const source = `${config.media["emoji.imagePathPNG"]}${uc_base}.${config.media["emoji.imageType"]}`;
  return `<img class="${EMOJI_PICTURE_CLASS}" alt="${characters}" title="${shortname}" src="${source}"/>`;
}

/** In one text. Thousands of pictures would take the window far longer than thousands of letters. */
const MAX_PICTURES = 200;

function toPictures(text: string): string {
  let count = 0;
  const draw = (emoji: FoundEmoji): string =>
    ++count > MAX_PICTURES ? toCharacters(emoji) : drawEmoji(emoji);
  // Shortnames first: the pictures' own titles are markup, which is left alone.
  return replaceEmoji(replaceEmoji(text, table, "shortnames", draw), table, "characters", draw);
}

/** Full IPv6 and MAC addresses: the groups between their colons can read like shortnames. */
const ADDRESS =
  /(?:[\da-f]{1,4}:){7}[\da-f]{1,4}|(?:[\da-f]{2}[-:]){5}[\da-f]{2}|(?:[\da-f]{4}\.){2}[\da-f]{4}/gi;

/** Holds an address's place. Who writes a text can't know it, so that none holds it by itself. */
const PLACE = `ADDRESS${Math.random().toString(36).slice(2)}_`;
const PLACES = new RegExp(`\\{\\{${PLACE}(\\d+)\\}\\}`, "g");

/** Plain text or HTML with every emoji as a picture, or as a character. Markup is left alone. */
export function emojiToImage(text: string): string {
  const addresses: string[] = [];
  const guarded = text.replace(ADDRESS, (address) => `{{${PLACE}${addresses.push(address) - 1}}}`);
  const converted = config.ui["chat.useNativeEmoji"]
    ? emojiToolkit.shortnameToUnicode(guarded)
    : toPictures(guarded);
  if (addresses.length === 0) return converted;
  return converted.replace(PLACES, (_, index) => addresses[Number(index)] ?? "");
}

const MARKER = /\^TAVO_EMOJI([^$]+)\$/g;
const EMOJI = /\p{Emoji_Presentation}|\p{Emoji_Modifier_Base}\p{Emoji_Modifier}?|\p{Emoji}\uFE0F/gu;

/** The emoji's shortname, if that leads back to exactly these characters. */
function exactShortname(emoji: string): string {
  const shortname = emojiToolkit.toShort(emoji);
  return emojiToolkit.shortnameToUnicode(shortname) === emoji ? shortname : emoji;
}

/** Code with each emoji in a marker, the form in which code messages are stored and sent. */
export const encodeEmojiMessage = (code: string): string =>
  code.replace(EMOJI, (emoji) => `^TAVO_EMOJI${exactShortname(emoji)}$`);

const isEmoji = (text: string): boolean => text.replace(EMOJI, "") === "";

/** Code as it was written. A text whose first marker holds no emoji was never encoded. */
export function decodeEmojiMessage(text: string): string {
  const first = text.matchAll(MARKER).next().value?.[1];
  if (first === undefined) return text;
  if (!Object.hasOwn(emojiToolkit.emojiList, first) && !isEmoji(first)) return text;
  return text.replace(MARKER, (_, content: string) => emojiToolkit.shortnameToUnicode(content));
}

/** What an emoji picker hands out: pictures have a shortname, native emoji an id. */
export interface EmojiItem {
  readonly shortname?: string;
  readonly id?: string;
}

export function convertEmojiToString({ shortname, id }: EmojiItem): string {
  const key = canonicalShortname(shortname || `:${id}:`);
  const emoji = Object.hasOwn(emojiToolkit.emojiList, key) && emojiToolkit.emojiList[key];
  return emoji ? toCharacters(emoji) : "";
}
