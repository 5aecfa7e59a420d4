import { type UIEvent, useEffect, useId, useMemo, useRef, useState } from "react";
import lang from "@/core/lang";
import { classes } from "@/utils/html-helper";
import { caculateScore } from "@/utils/string-helper";
import Icon from "./icon";
import { isComposing } from "./keys";

export interface SearchBoxOption<Value extends string | number = string | number> {
  readonly label: string;
  readonly value: Value;
  /** Shown after the label, to distinguish options with the same name. */
  readonly detail?: string;
}

export interface SearchBoxProps<Value extends string | number> {
  options: readonly SearchBoxOption<Value>[];
  /** Receives the selected value, or null if the text doesn't match exactly one option. */
  onChange?: (value: Value | null) => void;
  defaultValue?: string;
  placeholder?: string;
}

/**
 * Delay before the list closes after the field loses the focus, so that clicks on options still
 * work.
 */
const CLOSING_DELAY = 800;

/** Only this many options are rendered at first, and again each time the user gets near their end. */
const OPTIONS_STEP = 50;

/** Returns the matching options, the best ones first. */
export function findOptions<Option extends { readonly label: string }>(
  text: string,
  options: readonly Option[],
): readonly Option[] {
  if (text === "") return options;
  const words = text.split(" ");
  return options
    .map((option) => ({
      option,
      score: words.reduce((sum, word) => sum + caculateScore(word, option.label), 0),
    }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ option }) => option);
}

export function SearchBox<Value extends string | number>({
  options,
  onChange,
  defaultValue = "",
  placeholder,
}: SearchBoxProps<Value>) {
  const listId = useId();
  const [text, setText] = useState(defaultValue);
  const [isOpen, setIsOpen] = useState(false);
  const [current, setCurrent] = useState(-1);
  const [shownCount, setShownCount] = useState(OPTIONS_STEP);
  const input = useRef<HTMLInputElement>(null);
  const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(closing.current), []);
  const found = useMemo(() => findOptions(text, options), [text, options]);

  const open = () => {
    clearTimeout(closing.current);
    setIsOpen(true);
  };
  const type = (next: string) => {
    setText(next);
    setCurrent(-1);
    setShownCount(OPTIONS_STEP);
    open();
    const [named, another] = options.filter(({ label }) => label === next && next !== "");
    onChange?.(named && !another ? named.value : null);
  };
  const pick = ({ label, value }: SearchBoxOption<Value>) => {
    setText(label);
    setIsOpen(false);
    onChange?.(value);
  };
  const move = (step: number) => {
    open();
    const next = Math.max(0, Math.min(found.length - 1, current + step));
    setCurrent(next);
    setShownCount((count) => Math.max(count, next + OPTIONS_STEP));
    document.getElementById(`${listId}-${next}`)?.scrollIntoView({ block: "nearest" });
  };
  const growAtEnd = ({ currentTarget }: UIEvent<HTMLElement>) => {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget;
    const isNearEnd = scrollHeight - scrollTop < 2 * clientHeight;
    if (isNearEnd && shownCount < found.length) setShownCount(shownCount + OPTIONS_STEP);
  };
  return (
    <div className="x-search-box">
      <input
        ref={input}
        className="input -rounded"
        role="combobox"
        aria-expanded={isOpen}
        aria-controls={listId}
        aria-autocomplete="list"
        aria-activedescendant={isOpen && current >= 0 ? `${listId}-${current}` : undefined}
        aria-label={placeholder}
        placeholder={placeholder}
        value={text}
        onChange={(event) => type(event.target.value)}
        onFocus={open}
        onBlur={() => {
          closing.current = setTimeout(() => setIsOpen(false), CLOSING_DELAY);
        }}
        onKeyDown={(event) => {
          if (isComposing(event)) return;
          const only = text !== "" && found.length === 1 ? found[0] : undefined;
          const option = found[current] ?? only;
          if (event.key === "ArrowDown") move(1);
          else if (event.key === "ArrowUp") move(-1);
          else if (event.key === "Enter" && isOpen && option) pick(option);
          else if (event.key === "Escape" && isOpen) setIsOpen(false);
          else return;
          event.preventDefault();
        }}
      />
      {text === "" ? (
        <Icon name="mdi-chevron-down" />
      ) : (
        <Icon
          name="mdi-close"
          onClick={() => {
            type("");
            input.current?.focus();
          }}
        />
      )}
      {isOpen && (
        <div
          className="x-data-list layer"
          id={listId}
          role="listbox"
          aria-label={placeholder}
          onScroll={growAtEnd}
        >
          {found.slice(0, shownCount).map((option, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field keeps the focus and takes the keys
            <div
              key={option.value}
              id={`${listId}-${index}`}
              role="option"
              aria-selected={index === current}
              className={classes("item", { hover: index === current })}
              onClick={() => pick(option)}
            >
              <span className="title">{option.label}</span>
              {option.detail && <span className="muted">{option.detail}</span>}
            </div>
          ))}
          {found.length === 0 && (
            <div className="note">{lang.string("common.notFoundOptions")}</div>
          )}
        </div>
      )}
    </div>
  );
}
