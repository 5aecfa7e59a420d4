/** Popover for choosing an emoji. */
import type { LayerCallback } from "@/components/display";
import { type EmojiItem, loadEmoji } from "@/components/emoji";
import EmojiPicker, { type EmojiCategory } from "@/components/emoji-picker";
import type { PickerEmoji } from "@/components/emoji-picker/emoji-data";
import Popover, { type PopoverPosition, showPopover } from "@/components/popover";
import config from "@/config";
import { lang } from "@/core/lang";
import { getLocalConfig, rememberLocalConfig } from "@/core/local-config";
import { getAllUserConfig } from "@/core/profile";

const ID = "app-emoji-popover";

const ICONS = {
  people: "smile",
  nature: "hamster",
  food: "pizza",
  activity: "soccer",
  travel: "earth_americas",
  objects: "bulb",
  symbols: "clock9",
  flags: "flag_cn",
};

/** The size depends on whether emoji are shown as pictures or as characters. */
const SIZES = {
  pictures: { width: 280, height: 261 },
  characters: { width: 316, height: 435 },
};

const COUNTS = "emoji.used";
const MOST_FREQUENT = 16;

const readCounts = (): Readonly<Record<string, number>> => {
  const counts = getLocalConfig(COUNTS);
  return typeof counts === "object" && counts ? (counts as Record<string, number>) : {};
};

const listFrequent = (): readonly string[] =>
  Object.entries(readCounts())
    .sort(([, one], [, other]) => other - one)
    .slice(0, MOST_FREQUENT)
    .map(([name]) => name);

function countUse({ name }: PickerEmoji): void {
  const counts = readCounts();
  rememberLocalConfig(COUNTS, { ...counts, [name]: (counts[name] ?? 0) + 1 });
}

const listCategories = (icons: Readonly<Record<string, string>>): readonly EmojiCategory[] =>
  Object.entries(icons).map(([name, icon]) => ({
    name,
    icon,
    title: lang.string(`emoji.category.${name}`) ?? name,
  }));

/** Some systems have no characters for country flags. */
const isNoCountryFlag = ({ unicode }: PickerEmoji): boolean => !/^1f1\w\w-1f1/.test(unicode);

export async function showEmojiPopover(
  target: PopoverPosition,
  onSelect: (emoji: PickerEmoji & EmojiItem) => unknown,
  callback?: LayerCallback | null,
): Promise<void> {
  await loadEmoji();
  const isNative = config.ui["chat.useNativeEmoji"];
  const select = (emoji: PickerEmoji): void => {
    if (isNative) countUse(emoji);
    onSelect({ ...emoji, id: emoji.name });
    Popover.hide(ID);
  };
  const content = (
    <EmojiPicker
      categories={listCategories(isNative ? { ...ICONS, flags: "checkered_flag" } : ICONS)}
      onSelect={select}
      searchHint={
        getAllUserConfig()?.enableSearchInEmojiPicker ? lang.string("common.search") : undefined
      }
      {...(isNative && { frequent: listFrequent(), isOffered: isNoCountryFlag })}
    />
  );
  const size = isNative ? SIZES.characters : SIZES.pictures;
  showPopover(target, content, { id: ID, cache: !isNative, ...size }, callback);
}

export default { show: showEmojiPopover };
