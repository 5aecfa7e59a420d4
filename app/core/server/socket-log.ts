/** Logs the methods and durations of requests, never their content. */
import { DEBUG_I, DEBUG_V } from "@/utils/debug";
import type { PerfData } from "./server-api-optimization";
import type { SocketMessage } from "./socket-message";

const KEPT_REQUEST_TIMES = 50;
const REQUEST_TIME_LIFE = 20_000;

/** Colours slow requests. */
const styleOfTime = (time: number): string => {
  if (time > 1000) return "red";
  if (time > 200) return "orange";
  return time > 50 ? "muted" : "green";
};

const isShown = ({ apiName }: SocketMessage): boolean => DEBUG_I && (apiName !== "ping" || DEBUG_V);

export class SocketLog {
  readonly perfData: PerfData = { sendSize: 0, encodedSize: 0, receiveSize: 0, decodedSize: 0 };
  /** Time at which each request was sent, by request id. */
  private readonly requestTimes = new Map<string, number>();
  private count = 0;
  private total = 0;

  /** @param begin time before the message was encoded */
  noteRequest(message: SocketMessage, begin: number): void {
    const now = performance.now();
    const { apiName, rid } = message;
    if (rid && apiName !== "ping") this.requestTimes.set(rid, now);
    if (this.requestTimes.size > KEPT_REQUEST_TIMES) this.forgetOldRequests(now);
    if (!isShown(message)) return;
    const time = `${(now - begin).toFixed(1)} ms`;
    console.color("Socket Send", "indigoBg", apiName, "indigoPale", time, "");
  }

  noteMessage(message: SocketMessage, isHandled: boolean): void {
    const time = this.takeReplyTime(message);
    if (!isShown(message)) return;
    const outcome = isHandled ? (message.isSuccess ? "OK" : "FAILED") : "NOT-HANDLED";
    const style = outcome === "OK" ? "greenPale" : "redPale";
    const average = (this.total / this.count).toFixed(0);
    const timing =
      time === undefined ? [] : [`${time.toFixed(0)} ms (${average} ms)`, styleOfTime(time)];
    const { apiName } = message;
    console.color("Socket Receive", "indigoBg", apiName, "indigoPale", outcome, style, ...timing);
  }

  private takeReplyTime({ rid = "" }: SocketMessage): number | undefined {
    const begin = this.requestTimes.get(rid);
    if (begin === undefined) return undefined;
    this.requestTimes.delete(rid);
    const time = performance.now() - begin;
    this.count += 1;
    this.total += time;
    return time;
  }

  private forgetOldRequests(now: number): void {
    for (const [rid, time] of this.requestTimes) {
      if (now - time > REQUEST_TIME_LIFE) this.requestTimes.delete(rid);
    }
  }
}
