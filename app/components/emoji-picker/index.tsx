/** An emoji picker with categories, search and keyboard control. */
import { type KeyboardEvent, memo, useId, useMemo, useRef, useState } from "react";
import EmojiIcon from "@/components/emoji-icon";
import Icon from "@/components/icon";
import SearchControl, { type SearchControlHandle } from "@/components/search-control";
import { handleTabKey } from "@/components/tabs";
import { useLang } from "@/core/lang/lang-context";
import { classes } from "@/utils/html-helper";
import table, { initEmojiListForPicker, type PickerEmoji } from "./emoji-data";
import "./emoji-picker.css";

export interface EmojiCategory {
  readonly name: string;
  readonly title: string;
  /** Shortname of the category's icon, without colons. */
  readonly icon: string;
}

export interface EmojiPickerProps {
  categories: readonly EmojiCategory[];
  onSelect: (emoji: PickerEmoji) => unknown;
  /** Placeholder of the search field. Without it, there is no search. */
  searchHint?: string | undefined;
  /** Frequently used emoji, shown first. */
  frequent?: readonly string[];
  /** Returns whether an emoji is offered. By default, all are. */
  isOffered?: (emoji: PickerEmoji) => boolean;
  className?: string;
}

const COLUMNS = 8;
const TONE = /_tone\d$/;
const STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -COLUMNS,
  ArrowDown: COLUMNS,
};

const byOrder = (one: PickerEmoji, other: PickerEmoji): number =>
  Number(one.emoji_order) - Number(other.emoji_order);

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = STEPS[event.key];
  const { activeElement } = document;
  if (!step || !activeElement) return;
  const cells = [...event.currentTarget.querySelectorAll<HTMLElement>("button")];
  const next = cells[cells.indexOf(activeElement as HTMLElement) + step];
  event.preventDefault();
  next?.focus();
}

/** Returns the emoji in the selected skin tone, if it has one. */
const toned = (emoji: PickerEmoji, tone: number): PickerEmoji =>
  (tone > 0 && table[`${emoji.name}_tone${tone}`]) || emoji;

function findEmoji(search: string): readonly PickerEmoji[] {
  const words = search
    .toLowerCase()
    .split(/[\s_]+/)
    .filter(Boolean);
  const matches = ({ name, keywords }: PickerEmoji): boolean =>
    !TONE.test(name) && words.every((word) => keywords.some((keyword) => keyword.includes(word)));
  return Object.values(table).filter(matches).sort(byOrder);
}

const listCategory = (category: string): readonly PickerEmoji[] =>
  Object.values(table)
    .filter((emoji) => emoji.category === category && !TONE.test(emoji.name))
    .sort(byOrder);

const toEntries = (names: readonly string[]): readonly PickerEmoji[] =>
  names.flatMap((name) => table[name] ?? []);

const NONE: readonly string[] = [];
const isAny = (): boolean => true;
/** Shown in the selected tone on the button. */
const TONE_SAMPLE = "raised_hand";
const TONES = 6;

function EmojiPicker({
  categories,
  onSelect,
  searchHint,
  frequent = NONE,
  isOffered = isAny,
  className,
}: EmojiPickerProps) {
  initEmojiListForPicker();
  const [lang] = useLang();
  const listId = useId();
  const field = useRef<SearchControlHandle>(null);
  const [current, setCurrent] = useState(categories[0]?.name ?? "");
  const [search, setSearch] = useState("");
  const [tone, setTone] = useState(0);
  const shown = useMemo(
    () => (search.trim() ? findEmoji(search) : listCategory(current)).filter(isOffered),
    [search, current, isOffered],
  );
  const sample = table[TONE_SAMPLE];
  const draw = (emoji: PickerEmoji) => {
    const entry = toned(emoji, tone);
    return (
      <button
        key={emoji.name}
        type="button"
        aria-label={entry.name.replaceAll("_", " ")}
        onClick={() => onSelect(entry)}
      >
        <EmojiIcon name={entry.shortname} />
      </button>
    );
  };
  return (
    <div className={classes("emoji-picker", className)}>
      <div className="emoji-picker-tabs">
        <div role="tablist" onKeyDown={handleTabKey}>
          {categories.map(({ name, title, icon }) => (
            <button
              key={name}
              type="button"
              role="tab"
              title={title}
              aria-label={title}
              aria-selected={name === current}
              aria-controls={listId}
              tabIndex={name === current ? 0 : -1}
              onClick={() => {
                setCurrent(name);
                setSearch("");
                field.current?.handleOnClearBtnClick(false);
              }}
            >
              <EmojiIcon name={`:${icon}:`} />
            </button>
          ))}
        </div>
        {sample && (
          <button
            type="button"
            className="emoji-picker-tone"
            aria-label={toned(sample, tone).name.replaceAll("_", " ")}
            onClick={() => setTone((tone + 1) % TONES)}
          >
            <EmojiIcon name={toned(sample, tone).shortname} />
            <Icon name="mdi-menu-down" size={12} />
          </button>
        )}
      </div>
      {searchHint !== undefined && (
        <SearchControl ref={field} placeholder={searchHint} onSearchChange={setSearch} />
      )}
      <div
        key={current}
        id={listId}
        role="tabpanel"
        aria-label={categories.find(({ name }) => name === current)?.title}
        className="emoji-picker-list"
        onKeyDown={moveFocus}
      >
        {!search && frequent.length > 0 && (
          <div className="emoji-picker-frequent">{toEntries(frequent).map(draw)}</div>
        )}
        {shown.map(draw)}
        {shown.length === 0 && <div className="note">{lang.string("common.notFoundOptions")}</div>}
      </div>
    </div>
  );
}

export default memo(EmojiPicker);
