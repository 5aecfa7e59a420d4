/** Errors of requests to the chat server. */
import { events } from "@/core/events";
import { onUserLogout } from "@/core/profile";
import { CodedError, Codes } from "@/utils/coded-error";

/** The server has refused the request, so there is no point in repeating it. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof CodedError && error.code === Codes.SOCKET_FAIL;

/** Rejects as soon as the connection is lost. Otherwise, the request would only end with its timeout. */
export function failWhenOffline<Answer>(request: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const id = onUserLogout(() => reject(new CodedError("SOCKET_CLOSE_ABNORMAL")));
    request.then(resolve, reject).finally(() => events.off(id));
  });
}
