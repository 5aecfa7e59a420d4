/**
 * Pages may run in a script world of their own. What crosses the border is copied: an error loses
 * its code, and a function arrives as a new stand-in each time, so that nobody could find a listener
 * again. Both sides of the border here keep who is who.
 */
import type { Reply } from "@/constants/channel-data";
import { describeError } from "@/utils/error-data";
import { isRecord } from "@/utils/is-record";

/** A member as it crosses: arguments, and for each of them the number of the page's function, or 0. */
type Crossing = (args: unknown[], numbers: number[]) => Reply | Promise<Reply>;

const known = new Map<number, WeakRef<object>>();

/** The stand-in by which this side first got to know the page's function. */
function recognise(value: unknown, number: number | undefined): unknown {
  if (!number || typeof value !== "function") return value;
  const present = known.get(number)?.deref();
  if (present) return present;
  known.set(number, new WeakRef(value));
  return value;
}

/** Prepares a member of the published objects, or a whole table of them, for the border. */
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
 * Publishes objects on the page's global scope, read-only. It runs in the page's own world, carried
 * there as text: it may use nothing but its argument and what every page has.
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
