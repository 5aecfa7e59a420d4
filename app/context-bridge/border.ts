/**
 * Pages can run in a separate script world. Values are copied between the worlds: an error loses
 * its code, and the same function arrives as a new proxy each time, which would make it impossible
 * to remove a listener. This module gives functions numbers, to keep their identity, and rebuilds
 * errors.
 */
import type { Reply } from "@/constants/channel-data";
import { describeError } from "@/utils/error-data";
import { isRecord } from "@/utils/is-record";

/**
 * A wrapped function. `numbers` has the page's number for each argument that is a function, else 0.
 */
type Crossing = (args: unknown[], numbers: number[]) => Reply | Promise<Reply>;

const known = new Map<number, WeakRef<object>>();

/** Returns the first proxy that arrived for the page's function with this number. */
function recognise(value: unknown, number: number | undefined): unknown {
  if (!number || typeof value !== "function") return value;
  const present = known.get(number)?.deref();
  if (present) return present;
  known.set(number, new WeakRef(value));
  return value;
}

/** Wraps a function, or all functions of a nested object, so that it can be passed to the page. */
export function toBorder(member: unknown): unknown {
  if (isRecord(member)) {
    return Object.fromEntries(Object.entries(member).map(([name, it]) => [name, toBorder(it)]));
  }
  if (typeof member !== "function") return member;
  const cross: Crossing = (args, numbers) => {
    try {
      const answer: unknown = member(
        ...args.map((value, index) => recognise(value, numbers[index])),
      );
      if (!(answer instanceof Promise)) return { value: answer };
      return answer.then(
        (value: unknown) => ({ value }),
        (error: unknown) => ({ error: describeError(error) }),
      );
    } catch (error) {
      return { error: describeError(error) };
    }
  };
  return cross;
}

/**
 * Publishes objects as read-only globals of the page. Its source text is injected into the page, so
 * it can't use anything from this module.
 */
export function publishInPage(objects: Record<string, unknown>): void {
  const numbers = new WeakMap<object, number>();
  let last = 0;
  const numberOf = (value: unknown): number => {
    if (typeof value !== "function") return 0;
    const number = numbers.get(value) ?? ++last;
    numbers.set(value, number);
    return number;
  };
  const open = (reply: Reply): unknown => {
    if ("error" in reply) throw Object.assign(new Error(reply.error.message), reply.error);
    return reply.value;
  };
  const rebuild = (member: unknown): unknown => {
    if (typeof member === "function") {
      return (...args: unknown[]) => {
        const reply = member(args, args.map(numberOf));
        return reply instanceof Promise ? reply.then(open) : open(reply);
      };
    }
    if (typeof member !== "object" || member === null || Array.isArray(member)) return member;
    const entries = Object.entries(member).map(([name, it]) => [name, rebuild(it)]);
    return Object.freeze(Object.fromEntries(entries));
  };
  for (const [name, object] of Object.entries(objects)) {
    Object.defineProperty(globalThis, name, { value: rebuild(object), enumerable: true });
  }
}
