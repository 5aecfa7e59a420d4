import { type KeyboardEvent, useRef, useState } from "react";
import { isComposing } from "@/components/keys";
import type { SearchControlHandle, SearchControlProps } from "@/components/search-control";
import { handleSearchKey } from "@/views/common/search-keys";

const SEARCH_DELAY = 500;

/**
 * Search field of a picker and the list below it. Enter selects the first result and keeps the
 * dialog open. The first Escape only clears the search, because closing the dialog discards the
 * selection.
 *
 * @typeParam ID id of a member or gid of a chat
 * @param take selects one of the results; returns whether there was one to select
 */
export default function useMemberSearch<ID = number>(take: (found: readonly ID[]) => boolean) {
  const [text, setText] = useState("");
  const [shown, setShown] = useState<readonly ID[] | null>(null);
  const controlRef = useRef<SearchControlHandle>(null);
  const listRef = useRef<HTMLDivElement>(null);
  /** The field in which Enter was pressed before there were any results. */
  const awaiting = useRef<HTMLInputElement>(null);
  /**
   * A result was already selected for the current text, so pressing Enter again must not select
   * another one.
   */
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
    /** Ids of the listed entries. Null until the first results are loaded. */
    shown,
    listRef,
    controlProps,
    focusField: () => controlRef.current?.inputControlRef?.focus(),
    /** Must be called with the ids of the listed entries. */
    follow(found: readonly ID[]): void {
      setShown(found);
      if (!awaiting.current || found.length === 0) return;
      takeFirst(awaiting.current, found);
      awaiting.current = null;
    },
  };
}
