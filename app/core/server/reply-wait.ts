/** Waiting for the server's answer to one request. */
import config from "@/config";
import { events } from "@/core/events";
import { CodedError, Codes } from "@/utils/coded-error";
import type { SocketMessage } from "./socket-message";

declare module "@/core/events" {
  interface EventMap {
    "app_socket.message": [message: SocketMessage, result: unknown, error: CodedError | undefined];
  }
}

/** Tells the answer from news of the same method, when it lacks the request's id. */
export type AnswerTest = (message: SocketMessage) => boolean;

export interface Wait {
  readonly reply: Promise<unknown>;
  cancel(error: unknown): void;
}

export const createTimeoutError = (apiName: string): CodedError =>
  new CodedError(Codes.SOCKET_TIMEOUT, `Socket server request "${apiName}" timed out.`);

function answers(
  message: SocketMessage,
  { apiName, rid }: SocketMessage,
  isAnswer: AnswerTest,
): boolean {
  if (message.method.toLowerCase() !== apiName && message.apiName !== apiName) return false;
  return message.rid ? message.rid === rid : isAnswer(message);
}

/** Begins before the request is written, so that no answer is missed. */
export function waitForReply(
  request: SocketMessage,
  wantWholeMessage: boolean,
  isAnswer: AnswerTest,
): Wait {
  let cancel: Wait["cancel"] = () => {};
  const reply = new Promise<unknown>((resolve, reject) => {
    const end = () => {
      clearTimeout(timer);
      events.off(listener);
    };
    cancel = (error) => {
      end();
      reject(error);
    };
    const timer = setTimeout(
      () => cancel(createTimeoutError(request.apiName)),
      config.system["socket.timeout"],
    );
    const listener = events.on("app_socket.message", (message, result, error) => {
      if (!answers(message, request, isAnswer)) return;
      end();
      if (error) reject(error);
      else resolve(wantWholeMessage ? message : result);
    });
  });
  return { reply, cancel };
}
