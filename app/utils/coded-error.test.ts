/*
 * Checks how coded errors build their message, keep further fields and are made from other values.
 * The first group calls the constructor directly, the second passes values of different kinds
 * through `CodedError.create`.
 */
import { describe, expect, test } from "vitest";
import { CodedError, Codes } from "./coded-error";

describe("CodedError", () => {
  test("a code without a message is used as the message", () => {
    const error = new CodedError(Codes.BUSY);
    // Without extras the field is still an empty object, so that reading a name from it can't
    // fail.
    expect(error).toMatchObject({ message: "[BUSY]", detailMessage: "[BUSY]", extras: {} });
    expect(error).toBeInstanceOf(Error);
  });

  test("details are appended to the message unless it contains them", () => {
    expect(new CodedError("X", "m", { detail: "d" }).detailMessage).toBe("m\nd");
    expect(new CodedError("X", "m", { detail: "m" }).detailMessage).toBe("m");
    expect(new CodedError("X", { detail: "d" }).detail).toBe("d");
  });

  test("additional fields are merged, and other values are ignored", () => {
    const error = new CodedError("X", "m", { url: "u" });
    // A text isn't a record, so this call must leave `url` alone.
    error.setExtras("x");
    error.setExtras({ user: 1 });
    expect(error.getExtras()).toEqual({ url: "u", user: 1 });
  });
});

describe("CodedError.create", () => {
  const failure = new TypeError("broken");

  // Each row gives a title, the thrown value, the requested code and the expected fields. An
  // undefined code selects the default COMMON_ERROR, while an empty one is passed on as it is and
  // lets the record's own code win.
  test.each<[string, unknown, string | undefined, object]>([
    ["a text", "m", undefined, { code: "COMMON_ERROR", message: "m" }],
    ["a text with a code", "m", "NET_PING_FAIL", { code: "NET_PING_FAIL", message: "m" }],
    ["an error", failure, "X", { code: "X", message: "broken", error: failure }],
    [
      "a record keeps its code beside the default one",
      { message: "m", code: "C", url: "u" },
      undefined,
      { code: "COMMON_ERROR", message: "m", extras: { code: "C", url: "u" } },
    ],
    [
      "a record gives its code when none is asked for",
      { message: "m", code: "C", url: "u" },
      "",
      { code: "C", message: "m", extras: { url: "u" } },
    ],
    ["nothing", null, undefined, { code: "TYPE_ERROR", extras: { error: null } }],
    ["a number", 42, undefined, { code: "TYPE_ERROR", extras: { error: 42 } }],
    ["an empty record", {}, undefined, { code: "TYPE_ERROR", extras: { error: {} } }],
  ])("%s", (_, value, code, expected) => {
    expect(CodedError.create(value, code)).toMatchObject(expected);
  });

  test("an error with a code keeps its code", () => {
    const error = new CodedError("OWN");
    // `toBe` demands the same instance, so wrapping the error under the code OTHER would fail
    // here.
    expect(CodedError.create(error, "OTHER")).toBe(error);
    expect(error.code).toBe("OWN");
  });
});
