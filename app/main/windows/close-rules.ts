/** Decides what happens when a window is asked to close. */

/** A second close request within this time asks whether to quit. */
const REPEAT_TIME = 1000;

export type CloseAnswer = "close" | "askPage" | "askToQuit" | "askToClose";

export interface CloseState {
  /** A text asks a simple question; true leaves the decision to the page. */
  closeConfirm: boolean | string;
  /** The page's process has crashed, so the page can't answer. */
  isPageGone: boolean;
  lastRequestCloseTime: number;
  now: number;
}

export function answerMainWindowClose(state: CloseState): CloseAnswer {
  const { closeConfirm, isPageGone, lastRequestCloseTime, now } = state;
  if (!closeConfirm || isPageGone) return "close";
  if (now - lastRequestCloseTime < REPEAT_TIME) return "askToQuit";
  return typeof closeConfirm === "string" ? "askToClose" : "askPage";
}

export function answerChildWindowClose(
  state: Pick<CloseState, "closeConfirm" | "isPageGone">,
): "close" | "askToClose" {
  return state.closeConfirm && !state.isPageGone ? "askToClose" : "close";
}
