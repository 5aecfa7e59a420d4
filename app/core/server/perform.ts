/** Runs what a click has asked for. If it fails, the user is told. */
import { showToast } from "@/components/messager";
import { lang } from "@/core/lang";
import { isUserOnline, isUserVerified } from "@/core/profile";
import { CodedError, Codes } from "@/utils/coded-error";
import { isRefusal } from "./request-failures";

function findText(error: unknown): string {
  const { name, code } = Object(error);
  const hasCode = typeof code === "string";
  // Before the login and after a logout, there is no connection that could be lost.
  const isDisconnected = isUserVerified() && !isUserOnline();
  if (isDisconnected && (!hasCode || code.startsWith("SOCKET_"))) {
    return lang.error("SOCKET_CLOSE_ABNORMAL");
  }
  // The browser's own errors are technical, for example if a module can't be loaded.
  const isTechnical = error instanceof Error && name !== "Error" && !hasCode;
  return lang.error(isTechnical ? Codes.COMMON_ERROR : error);
}

/** Shows why an action has failed. An action that was cancelled has no error. */
export function tellFailure(error: unknown): void {
  if (error !== undefined) showToast(findText(error), { type: "danger", autoHide: true });
}

/**
 * Runs the action of a click. If it fails, shows the error and returns undefined.
 *
 * @param tellsRefusal false if the server's message is already shown elsewhere
 */
export async function perform<Answer>(
  operation: () => Answer,
  tellsRefusal = true,
): Promise<Awaited<Answer> | undefined> {
  try {
    const answer = await operation();
    // A command that isn't registered resolves with an error.
    if (answer instanceof Error) throw CodedError.create(answer);
    return answer;
  } catch (error) {
    console.warn("The action of a click has failed.", error);
    if (tellsRefusal || !isRefusal(error)) tellFailure(error);
    return undefined;
  }
}
