/** Errors of requests for messages. */
import { CodedError, Codes } from "@/utils/coded-error";

/** The server has refused the request, so there is no point in repeating it. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof CodedError && error.code === Codes.SOCKET_FAIL;

export function logFailure(what: string, error: unknown, about: unknown): void {
  console.collapse("STORE.ChatMessage", "redBg", what, "redPale");
  console.log("about", about);
  console.log("error", error);
  console.groupEnd();
}
