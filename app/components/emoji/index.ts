/** Converts emoji between characters, shortnames (":cry:") and pictures. */
import config from "@/config";
import { type EmojiTable, type FoundEmoji, replaceEmoji } from "./search";

/** Empty until the emoji table is loaded. Texts aren't converted before. */
let table: EmojiTable = { emojiList: {}, altShortNames: {}, shortnameLookup: {} };
let loading: Promise<void> | undefined;

/** Loads the emoji table. It is large, so only views with texts wait for it. */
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

export const getEmojiTable = (): EmojiTable => table;

/** Takes the table of another window's page, which has loaded it. */
export function shareEmojiTable(loaded: EmojiTable): void {
  table = loaded;
  loading = Promise.resolve();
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

/** CSS class of emoji pictures, defined by the toolkit. */
export const EMOJI_PICTURE_CLASS = "joypixels";

/** Emoji without a picture, because they are newer than the picture set. */
const WITHOUT_PICTURE =
  /^:(?:(?:men|women|people)_(?:with_bunny_ears|wrestling)_tone\d(?:_tone\d)?|people_with_bunny_ears|ballet_dancer(?:_tone\d)?|distorted_face|fight_cloud|hairy_creature|landslide|orca|treasure_chest|trombone|(?:asterisk|pound)_symbol|digit_\w+):$/;

const canonicalShortname = (shortname: string): string =>
  table.altShortNames[shortname] ?? shortname;

function drawEmoji(emoji: FoundEmoji): string {
  const { shortname, uc_base } = emoji;
  const characters = toCharacters(emoji);
  if (WITHOUT_PICTURE.test(shortname)) return characters;
  const source = `${config.media["emoji.imagePathPNG"]}${uc_base}.${config.media["emoji.imageType"]}`;
  return `<img class="${EMOJI_PICTURE_CLASS}" alt="${characters}" title="${shortname}" src="${source}"/>`;
}

/**
 * Maximum number of pictures per text. The rest are shown as characters, which are drawn much
 * faster.
 */
const MAX_PICTURES = 200;

function toPictures(text: string): string {
  let count = 0;
  const draw = (emoji: FoundEmoji): string =>
    ++count > MAX_PICTURES ? toCharacters(emoji) : drawEmoji(emoji);
  // Shortnames first, because the second pass ignores the markup of pictures.
  return replaceEmoji(replaceEmoji(text, table, "shortnames", draw), table, "characters", draw);
}

/** Replaces emoji in a text or HTML with pictures, or with characters if the settings say so. */
export const emojiToImage = (text: string): string =>
  config.ui["chat.useNativeEmoji"] ? emojiToolkit.shortnameToUnicode(text) : toPictures(text);

const MARKER = /\^TAVO_EMOJI([^$]+)\$/g;
const EMOJI = /\p{Emoji_Presentation}|\p{Emoji_Modifier_Base}\p{Emoji_Modifier}?|\p{Emoji}\uFE0F/gu;

/** Returns the emoji's shortname if it converts back to the same characters. */
function exactShortname(emoji: string): string {
  const shortname = emojiToolkit.toShort(emoji);
  return emojiToolkit.shortnameToUnicode(shortname) === emoji ? shortname : emoji;
}

/** Marks emoji in code, for storing and sending code messages. */
export const encodeEmojiMessage = (code: string): string =>
  code.replace(EMOJI, (emoji) => `^TAVO_EMOJI${exactShortname(emoji)}$`);

const isEmoji = (text: string): boolean => text.replace(EMOJI, "") === "";

/**
 * Restores emoji in code. Returns texts unchanged if their first marker doesn't contain an emoji.
 */
export function decodeEmojiMessage(text: string): string {
  // Up to here, every marker has an end. Without one, each would be searched up to the end of the
  // text, which takes minutes for thousands of them.
  const end = text.lastIndexOf("$") + 1;
  const marked = text.slice(0, end);
  const first = marked.matchAll(MARKER).next().value?.[1];
  if (first === undefined) return text;
  if (!Object.hasOwn(emojiToolkit.emojiList, first) && !isEmoji(first)) return text;
  const decode = (_: string, content: string) => emojiToolkit.shortnameToUnicode(content);
  return marked.replace(MARKER, decode) + text.slice(end);
}

/** An emoji chosen in a picker. Pictures have a shortname, native emoji an id. */
export interface EmojiItem {
  readonly shortname?: string;
  readonly id?: string;
}

export function convertEmojiToString({ shortname, id }: EmojiItem): string {
  const key = canonicalShortname(shortname || `:${id}:`);
  const emoji = Object.hasOwn(emojiToolkit.emojiList, key) && emojiToolkit.emojiList[key];
  return emoji ? toCharacters(emoji) : "";
}
