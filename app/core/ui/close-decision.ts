/** "quit" comes from the tray's menu, "close" from the window's own controls. */
export type CloseReason = "close" | "quit";
export type CloseDecision = "close" | "putAway" | "ask";

export interface CloseSituation {
  readonly reason: CloseReason;
  /** The user's setting for the close button. Null if nobody is logged in. */
  readonly option: string | null;
  readonly canAsk: boolean;
}

export function decideClose({ reason, option, canAsk }: CloseSituation): CloseDecision {
  if (reason === "quit" || option === null || option === "close") return "close";
  if (option === "minimize") return "putAway";
  return canAsk ? "ask" : "close";
}
