/** What is to be known of requests for messages that came to nothing. */
import { CodedError, Codes } from "@/utils/coded-error";

/** The server has answered, and said no: there is nothing to be had. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof CodedError && error.code === Codes.SOCKET_FAIL;

export function logFailure(what: string, error: unknown, about: unknown): void {
  console.collapse("STORE.ChatMessage", "redBg", what, "redPale");
  console.log("about", about);
  console.log("error", error);
  console.groupEnd();
}
