import type { KeyboardEvent, RefObject } from "react";
import { isComposing } from "@/components/keys";
import type { SearchControlHandle } from "@/components/search-control";

/**
 * Keys in the search field of a picker: the arrow leads into the list below, and Escape takes back the
 * search first, since with the dialog goes all that was chosen.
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
