/** Waits for the server's reply to a request. */
import config from "@/config";
import { events } from "@/core/events";
import { CodedError, Codes } from "@/utils/coded-error";
import type { SocketMessage } from "./socket-message";

declare module "@/core/events" {
  interface EventMap {
    "app_socket.message": [message: SocketMessage, result: unknown, error: CodedError | undefined];
  }
}

/** Recognises a reply that has no request id, among other messages of the same method. */
export type AnswerTest = (message: SocketMessage) => boolean;

export interface Wait {
  readonly reply: Promise<unknown>;
  cancel(error: unknown): void;
  /** Ends the time limit, if the server has replied, but the reply is handled later. */
  stopTimer(): void;
}

/** Calls back if the server takes too long to reply. */
export const startReplyTimer = (apiName: string, onTimeout: (error: CodedError) => void) =>
  setTimeout(
    () =>
      onTimeout(
        new CodedError(Codes.SOCKET_TIMEOUT, `Socket server request "${apiName}" timed out.`),
      ),
    // An installation's settings can contain null.
    config.system["socket.timeout"] || 20_000,
  );

function answers(
  message: SocketMessage,
  { apiName, rid }: SocketMessage,
  isAnswer: AnswerTest,
): boolean {
  if (message.method.toLowerCase() !== apiName && message.apiName !== apiName) return false;
  return message.rid ? message.rid === rid : isAnswer(message);
}

/** Must be called before the request is sent, so that no reply is missed. */
export function waitForReply(
  request: SocketMessage,
  wantWholeMessage: boolean,
  isAnswer: AnswerTest,
): Wait {
  let cancel: Wait["cancel"] = () => {};
  let timer: ReturnType<typeof startReplyTimer> | undefined;
  const reply = new Promise<unknown>((resolve, reject) => {
    const end = () => {
      clearTimeout(timer);
      events.off(listener);
    };
    cancel = (error) => {
      end();
      reject(error);
    };
    timer = startReplyTimer(request.apiName, cancel);
    const listener = events.on("app_socket.message", (message, result, error) => {
      if (!answers(message, request, isAnswer)) return;
      end();
      if (error) reject(error);
      else resolve(wantWholeMessage ? message : result);
    });
  });
  return { reply, cancel, stopTimer: () => clearTimeout(timer) };
}
