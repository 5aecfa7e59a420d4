/**
 * Lets extensions use the client's views with what the API gives them: restricted views of records
 * become records again on the way in, and records are hidden on the way out.
 */
import { type ComponentType, createElement } from "react";
import { fromExtension, hideRecords } from "@/utils/extension-view";
import { isRecord } from "@/utils/is-record";

type AnyFunction = (...args: readonly unknown[]) => unknown;

const callbacks = new WeakMap<object, AnyFunction>();

const isFunction = (value: unknown): value is AnyFunction => typeof value === "function";

/** Returns the same function for the same callback, because effects of views depend on it. */
function adaptCallback(callback: AnyFunction): AnyFunction {
  const adapted =
    callbacks.get(callback) ??
    ((...args) => fromExtension(callback(...args.map((arg) => hideRecords(arg)))));
  callbacks.set(callback, adapted);
  return adapted;
}

const adaptFunction =
  (run: AnyFunction): AnyFunction =>
  (...args) =>
    hideRecords(
      run(...args.map((arg) => (isFunction(arg) ? adaptCallback(arg) : fromExtension(arg)))),
    );

/** Other functions can be components, which must stay as they are. */
const CALLBACK_NAME = /^on[A-Z]|Render$/;

function adaptProps(props: object): object {
  const adapted = Object.entries(props).map(([name, value]) => [
    name,
    isFunction(value) && CALLBACK_NAME.test(name) ? adaptCallback(value) : fromExtension(value),
  ]);
  return Object.fromEntries(adapted);
}

const isComponent = (name: string, value: unknown): value is ComponentType =>
  /^[A-Z]/.test(name) && (isFunction(value) || "$$typeof" in Object(value));

/** @param value a component, a function, or a table or module of both */
export function adaptView(name: string, value: unknown): unknown {
  if (isComponent(name, value)) {
    const Adapted = (props: object) => createElement(value, adaptProps(props));
    Adapted.displayName = name;
    return Adapted;
  }
  if (isFunction(value)) return adaptFunction(value);
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([member, inner]) => [member, adaptView(member, inner)]),
  );
}
