import { draw, stage } from "@tests/stage";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { parseCommandLine } from "@/core/commander/command-line";
import { buildBridgeScript } from "./bridge";
import { buildFormScript } from "./fill-form";

declare const callKRTCommand: (command: string, ...args: unknown[]) => void;
declare const showKRTView: (isShown?: boolean) => void;
declare const adjustKRTViewHeight: (height?: number, onlyIncrease?: boolean) => unknown;
declare const getKRTInjectData: () => unknown;

const open = vi.spyOn(window, "open").mockReturnValue(null);
const run = (code: string): unknown => new Function(code)();

/** What the client reads in the last request. */
const readCommand = () => {
  const [url = ""] = open.mock.lastCall ?? [];
  return parseCommandLine(String(url).replace(/^krt:/, ""))[0];
};

beforeAll(() => {
  const settings = { viewId: "v", cardWidth: 5, fitsHeight: false, injectData: '{"a":"</b>"}' };
  run(buildBridgeScript(settings));
});
beforeEach(() => void open.mockClear());

test.each([
  [["x"], [""]],
  [
    ["x", "a/b", "c d|"],
    ["a/b", "c d|"],
  ],
  [
    ["x", ["a", 1]],
    ["a", "1"],
  ],
  [["x", { a: 1, b: "&" }], [{ a: "1", b: "&" }]],
])("callKRTCommand%j", (args, read) => {
  callKRTCommand(...(args as [string]));
  expect(readCommand()).toEqual({ name: "x", args: read });
});

test("a page can show its view and change its height", () => {
  showKRTView();
  expect(readCommand()?.args).toEqual(["v", "null", { show: "true" }]);
  adjustKRTViewHeight(300);
  expect(readCommand()?.args).toEqual(["v", '{"height":300}', ""]);
  open.mockClear();
  expect(adjustKRTViewHeight(100, true)).toBeUndefined();
  expect(open).not.toHaveBeenCalled();
  expect(getKRTInjectData()).toEqual({ a: "</b>" });
});

test("a form is filled in and submitted, also with texts that look like scripts", () => {
  const send = vi.fn();
  draw(
    <form id="f">
      <input name="a" />
      <p className="a">b</p>
    </form>,
  );
  stage.querySelector("form")?.addEventListener("submit", send);
  const text = '"); document.title = "attacked"; ("';
  run(buildFormScript({ "[name=a], .a": text, $submit: "#f" }));
  expect(stage.querySelector("input")?.value).toBe(text);
  expect(stage.querySelector("p")?.textContent).toBe("b");
  expect(send).toHaveBeenCalledOnce();
});
