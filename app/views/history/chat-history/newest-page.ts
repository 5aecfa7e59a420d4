/** The page that the history window begins with. The main window loads it while the window opens. */
import type { ChatMessagePage } from "@/core/im/chat-messages-store/paging";

export interface NewestPage {
  readonly cgid: string;
  /** Missing until it is loaded, and if it can't be. */
  page?: ChatMessagePage;
}

let held: NewestPage | undefined;

export function holdNewestPage(newest: NewestPage): void {
  held = newest;
}

/** Returns the page once: later, there may be newer messages. */
export function takeNewestPage(cgid: string): ChatMessagePage | undefined {
  const newest = held?.cgid === cgid ? held : undefined;
  held = undefined;
  return newest?.page;
}
