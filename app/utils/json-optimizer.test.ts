import { describe, expect, test, vi } from "vitest";
import { JSONOptimizer, type SchemeEntry } from "./json-optimizer";

const point: SchemeEntry = {
  type: "object",
  props: [
    { name: "x", type: "number", default: 0 },
    { name: "y", type: "number", default: 0 },
    { name: "visible", type: "boolean", default: true },
  ],
};
const schemes = {
  $version: "1",
  $omitDefaultProps: true,
  point,
  Zone: {
    type: "object",
    extend: "point",
    props: [
      { name: "y", type: "string" },
      { name: "kind", type: "kind" },
    ],
  },
  kind: { type: "string", map: { a: "area", b: { line: 1 } } },
  points: { type: "array", arrType: "point" },
  requestPack: {
    type: "object",
    props: [
      { name: "method", type: "string" },
      { name: "data", type: "any" },
    ],
  },
};
const optimizer = new JSONOptimizer(schemes);

test.each<[string, unknown, unknown, unknown?]>([
  ["point", { x: 3, y: 0, visible: true }, [3]],
  ["point", { x: 3, y: 0, visible: false }, [3, 0, 0]],
  ["point", { x: 3, visible: null }, [3, 0, 2], { x: 3, y: 0, visible: null }],
  ["Zone", { x: 1, y: "1", visible: true, kind: "area" }, [1, "1", 1, "a"]],
  ["kind", { line: 1 }, "b"],
  ["points", [{ x: 1, y: 2, visible: true }], [[1, 2]]],
  ["points", [], []],
  ["unheard/ofRequest", { method: "m", data: { any: ["thing"] } }, ["m", { any: ["thing"] }]],
])("%s %j", (name, value, encoded, decoded = value) => {
  expect(optimizer.encode(name, value, "requestPack")).toEqual([name, encoded]);
  expect(optimizer.decode([name, encoded], null, "requestPack")).toEqual(decoded);
});

test("the number of a scheme counts the base types, capital letters first", () => {
  const names = ["Zone", "any", "array", "boolean", "kind", "number", "object", "point", "points"];
  for (const [index, name] of names.entries()) {
    expect(optimizer.getSchemeNameByIndex(index)).toBe(name);
    expect(optimizer.getSchemeIndexByName(name)).toBe(index);
  }
  expect(optimizer.decode([7, [3]])).toEqual({ x: 3, y: 0, visible: true });
});

test("simple values of another type are converted", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const decoded = optimizer.decode(["point", ["abc", "", "TRUE"]]);
  expect(decoded).toEqual({ x: Number.NaN, y: 0, visible: true });
});

describe("invalid input", () => {
  const circular = { a: { type: "b" }, b: { type: "object", props: [{ name: "a", type: "a" }] } };
  const strict = { $validation: true, code: { type: "string", required: true, match: "^\\d+$" } };
  test.each<[string, Readonly<Record<string, unknown>>, (o: JSONOptimizer) => unknown, string]>([
    [
      "an unknown scheme number",
      schemes,
      (o) => o.decode([99, []]),
      "Scheme name is null on decode data.",
    ],
    [
      "a name that every JavaScript object has",
      schemes,
      (o) => o.decode(["constructor", []]),
      '"constructor" is no found',
    ],
    ["a message that isn't a list", schemes, (o) => o.decode({}), "must be a array"],
    [
      "an object instead of a list",
      schemes,
      (o) => o.decode(["point", { x: 1 }]),
      'not an array with scheme "point"',
    ],
    [
      "a wrong type",
      schemes,
      (o) => o.encode("point", { x: "1" }),
      'type "string" is not match the type "number" of scheme "point.x"',
    ],
    ["a scheme that refers to itself", circular, (o) => o.encode("a", {}), "refers to itself"],
    ["a missing value", strict, (o) => o.encode("code", undefined), 'type "code" is required'],
    [
      "a value that doesn't match its pattern",
      strict,
      (o) => o.encode("code", "x"),
      "not match regex rule",
    ],
  ])("%s", (_, scheme, run, message) => {
    expect(() => run(new JSONOptimizer(scheme))).toThrow(message);
  });
});
