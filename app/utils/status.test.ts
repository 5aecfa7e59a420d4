import { describe, expect, test, vi } from "vitest";
import { createEventProxy, createProxyHandler, createProxyPropertiesMap } from "./proxy-helper";
import { StatusMapper } from "./status";
import type { StatusKeeper } from "./status-keeper";

const presence = new StatusMapper(
  { unverified: 0, disconnect: 1, offline: 1, logged: 2, online: 3 },
  "unverified",
  undefined,
  { isOnline: (keeper: StatusKeeper) => keeper.value >= 2 },
);

describe("a set of statuses", () => {
  test("of several names for a value, the last one is used", () => {
    expect(presence.getName(1)).toBe("offline");
    expect(presence.getValue("disconnect")).toBe(1);
    expect(presence.isLessOrSame("disconnect", "offline")).toBe(true);
    expect(presence.getName(9, "none")).toBe("none");
  });

  test("the names in a list get numbers", () => {
    const steps = new StatusMapper(["a", "b", "c"]);
    expect(steps.$).toEqual({ a: 0, b: 1, c: 2 });
    expect(steps.defaultName).toBe("a");
    expect(() => new StatusMapper(["a", "a"])).toThrow("the name 'a' is duplicated");
  });

  test("a status changes according to its rules and notifies its owner", () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    const keeper = new StatusMapper(["a", "b"], null, ["a > b"]).create();
    keeper.onChange = vi.fn();
    expect([keeper.change("a"), keeper.change("b"), keeper.change("a")]).toEqual([
      true,
      true,
      false,
    ]);
    expect(keeper.onChange).toHaveBeenCalledExactlyOnceWith(1, 0, keeper);
    expect(error).toHaveBeenCalledWith(
      'Status "b(1)" cannot change to "a(0)" with conversion rules.',
      keeper,
    );
    error.mockRestore();
  });

  test("helpers use the current status, also through a proxy", () => {
    const keeper = presence.create(7);
    const { proxy } = keeper;
    expect([keeper.name, keeper.$.isOnline, proxy.isOnline]).toEqual(["unverified", false, false]);
    keeper.change("logged");
    expect([proxy.name, keeper.$.isOnline, proxy.isOnline, proxy.is("logged")]).toEqual([
      "logged",
      true,
      true,
      true,
    ]);
  });
});

describe("a restricted view", () => {
  const parent = createProxyPropertiesMap<{ gid: string; name: string }>(["gid", "name"]);
  const members = createProxyPropertiesMap(
    [
      { name: "gid", deleted: true },
      { name: "name", set: true },
      { name: "greet", func: (record, word: string) => `${word} ${record.name}` },
      { name: "size", get: (record) => record.name.length },
    ],
    parent,
  );
  const record = { gid: "g1", name: "Li", secret: "s" };
  const view: Record<string, unknown> = new Proxy(record, createProxyHandler(members));

  test("only contains the listed members", () => {
    expect(Object.keys(view)).toEqual(["name", "greet", "size"]);
    expect([view.gid, view.secret, view.size, "secret" in view]).toEqual([
      undefined,
      undefined,
      2,
      false,
    ]);
    expect(typeof view.greet === "function" && view.greet("Hi")).toBe("Hi Li");
  });

  test("keeps values that an extension adds", () => {
    view.secret = "own";
    Object.defineProperty(view, "gid", { value: "own", configurable: true, writable: true });
    view.name = "Na";
    expect([view.secret, view.gid]).toEqual(["own", "own"]);
    expect(record).toEqual({ gid: "g1", name: "Na", secret: "s" });
    expect(() => {
      view.size = 3;
    }).toThrow(TypeError);
    delete view.secret;
    expect("secret" in view).toBe(false);
  });

  test("of an event doesn't lead to the page", () => {
    const event = Object.assign(new Event("click", { cancelable: true }), { clientX: 5 });
    const eventView: object = createEventProxy(event as unknown as MouseEvent);
    expect([Reflect.get(eventView, "clientX"), Reflect.get(eventView, "target")]).toEqual([
      5,
      undefined,
    ]);
    Reflect.get(eventView, "preventDefault")();
    expect(event.defaultPrevented).toBe(true);
    expect(Reflect.set(eventView, "clientX", 6)).toBe(true);
    expect(event.clientX).toBe(5);
  });
});
