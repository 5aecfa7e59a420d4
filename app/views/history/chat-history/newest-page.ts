/**
 * The first page of the history window. The main window loads it while the history window opens.
 */
import type { ChatMessagePage } from "@/core/im/chat-messages-store/paging";

export interface NewestPage {
  readonly cgid: string;
  /** Undefined until it is loaded, and if loading fails. */
  page?: ChatMessagePage;
}

let held: NewestPage | undefined;

export function holdNewestPage(newest: NewestPage): void {
  held = newest;
}

/** Returns the page only once, because there may be newer messages later. */
export function takeNewestPage(cgid: string): ChatMessagePage | undefined {
  const newest = held?.cgid === cgid ? held : undefined;
  held = undefined;
  return newest?.page;
}
