import type { KeyboardEvent, RefObject } from "react";
import { isComposing } from "@/components/keys";
import type { SearchControlHandle } from "@/components/search-control";

/**
 * Handles keys in the search field of a picker. ArrowDown moves the focus to the list. The first
 * Escape only clears the search, because closing the dialog discards the selection.
 */
export function handleSearchKey(
  event: KeyboardEvent<HTMLInputElement>,
  control: RefObject<SearchControlHandle | null>,
  list: RefObject<HTMLElement | null>,
): void {
  const { key, currentTarget } = event;
  if (isComposing(event)) return;
  if (key === "ArrowDown") {
    event.preventDefault();
    list.current?.querySelector<HTMLElement>("[tabindex='0']")?.focus();
  } else if (key === "Escape" && currentTarget.value !== "") {
    event.preventDefault();
    control.current?.handleOnClearBtnClick();
  }
}
