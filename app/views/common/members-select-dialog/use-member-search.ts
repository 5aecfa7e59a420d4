import { type KeyboardEvent, useRef, useState } from "react";
import { isComposing } from "@/components/keys";
import type { SearchControlHandle, SearchControlProps } from "@/components/search-control";
import { handleSearchKey } from "@/views/common/search-keys";

const SEARCH_DELAY = 500;

/**
 * The search field of a picker and the list below it. Enter takes the first person or chat found, and
 * leaves the dialog open. Escape takes back the search first: with the dialog goes all that was chosen.
 *
 * @typeParam ID a member's id or a chat's gid
 * @param take chooses one of those found; answers whether there was anything to choose
 */
export default function useMemberSearch<ID = number>(take: (found: readonly ID[]) => boolean) {
  const [text, setText] = useState("");
  const [shown, setShown] = useState<readonly ID[] | null>(null);
  const controlRef = useRef<SearchControlHandle>(null);
  const listRef = useRef<HTMLDivElement>(null);
  /** Enter was pressed here before there was anybody to take. */
  const awaiting = useRef<HTMLInputElement>(null);
  /** The text in the field has its person: who presses Enter twice doesn't want the next one as well. */
  const isAnswered = useRef(false);
  const takeFirst = (field: HTMLInputElement, found: readonly ID[]): void => {
    if (!take(found)) return;
    field.select();
    isAnswered.current = true;
  };
  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { currentTarget: field, key } = event;
    const { value } = field;
    awaiting.current = null;
    if (isComposing(event)) return;
    handleSearchKey(event, controlRef, listRef);
    if (key === "Escape") setText("");
    if (key !== "Enter") return;
    event.preventDefault();
    if (value === "" || isAnswered.current) return;
    if (value === text && shown?.length) takeFirst(field, shown);
    else awaiting.current = field;
    setText(value);
  };
  const controlProps: SearchControlProps = {
    ref: controlRef,
    autoFocus: true,
    changeDelay: SEARCH_DELAY,
    onSearchChange: setText,
    inputProps: {
      onKeyDown: pressKey,
      onBlur() {
        awaiting.current = null;
      },
      onInput() {
        isAnswered.current = false;
      },
    },
  };
  return {
    text,
    /** Whom the list shows; null before the first answer. */
    shown,
    listRef,
    controlProps,
    focusField: () => controlRef.current?.inputControlRef?.focus(),
    /** Hears whom the list shows. */
    follow(found: readonly ID[]): void {
      setShown(found);
      if (!awaiting.current || found.length === 0) return;
      takeFirst(awaiting.current, found);
      awaiting.current = null;
    },
  };
}
