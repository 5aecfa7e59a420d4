/**
 * Lets extensions use the client's views with what the API gives them: restricted views of records
 * become records again on the way in, and records are hidden on the way out. Views of extensions that
 * replace the client's get their properties in the same way.
 */
import { type ComponentType, createElement } from "react";
import { fromExtension, hideRecords } from "@/utils/extension-view";
import { isRecord } from "@/utils/is-record";

type AnyFunction = (...args: readonly unknown[]) => unknown;

const isFunction = (value: unknown): value is AnyFunction => typeof value === "function";

/** Returns the same result for the same object, because effects of views depend on it. */
function remember<Given extends object, Result>(
  create: (given: Given) => Result,
): (given: Given) => Result {
  const results = new WeakMap<Given, Result>();
  return (given) => {
    const result = results.get(given) ?? create(given);
    results.set(given, result);
    return result;
  };
}

const adaptCallback = remember(
  (callback: AnyFunction): AnyFunction =>
    (...args) =>
      fromExtension(callback(...args.map((arg) => hideRecords(arg)))),
);

const adaptFunction = remember(
  (run: AnyFunction): AnyFunction =>
    (...args) =>
      hideRecords(
        run(...args.map((arg) => (isFunction(arg) ? adaptCallback(arg) : fromExtension(arg)))),
      ),
);

/** Other functions can be components, which must stay as they are. */
const CALLBACK_NAME = /^on[A-Z]|(?:Builder|Props|Render)$/;

const isCallback = (name: string, value: unknown): value is AnyFunction =>
  isFunction(value) && CALLBACK_NAME.test(name);

const convertProps = (props: object, convert: (name: string, value: unknown) => unknown): object =>
  Object.fromEntries(Object.entries(props).map(([name, value]) => [name, convert(name, value)]));

/** What the client has given to the view of an extension, by what that has received instead. */
const givenProps = new WeakMap<object, unknown>();

/** Converts the properties of a view of the client for one of an extension. */
export const hideProps = (props: object): object =>
  convertProps(props, (name, value) => {
    const shown = isCallback(name, value) ? adaptFunction(value) : hideRecords(value);
    if (shown !== value && Object(shown) === shown) givenProps.set(Object(shown), value);
    return shown;
  });

/** Converts the properties that an extension gives to a view of the client. */
const adaptProps = (props: object): object =>
  convertProps(props, (name, value) => {
    const given = Object(value) === value ? givenProps.get(Object(value)) : undefined;
    return given ?? (isCallback(name, value) ? adaptCallback(value) : fromExtension(value));
  });

export const isComponent = (value: unknown): value is ComponentType =>
  isFunction(value) || "$$typeof" in Object(value);

/** Returns a view of the client for use by extensions. It never shows the replacement of the view. */
export const adaptComponent = remember((View: ComponentType): ComponentType => {
  const own: unknown = Reflect.get(View, "OriginalView");
  const Original = isComponent(own) ? own : View;
  const Adapted = (props: object) => createElement(Original, adaptProps(props));
  Adapted.displayName = View.name;
  return Adapted;
});

/** @param value a component, a function, or a table or module of both */
export function adaptView(name: string, value: unknown): unknown {
  if (/^[A-Z]/.test(name) && isComponent(value)) return adaptComponent(value);
  if (isFunction(value)) return adaptFunction(value);
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([member, inner]) => [member, adaptView(member, inner)]),
  );
}
