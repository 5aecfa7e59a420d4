import { useEffect } from "react";
import { displayHide } from "@/components/display";
import { asStop } from "@/core/events";
import { onSwapUser } from "@/core/profile";

/** Closes the dialog around a view when another user logs in. */
export function useOwnDialog(id: string): void {
  useEffect(() => asStop(onSwapUser((_user, isOther) => isOther && displayHide(id))), [id]);
}
