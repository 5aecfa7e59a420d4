import { beforeEach, expect, test, vi } from "vitest";
import { Entity } from "@/core/db/entity";
import { connectExtensions } from "@/utils/testing/extensions";
import {
  executeCommand,
  executeCommandLine,
  executeCommandWithContext,
  registerCommand,
  unregisterCommand,
} from ".";
import { parseCommandLine } from "./command-line";
import "./extension-commands";

declare module "." {
  interface CommandMap {
    "test.number": [id: number];
    "test.text": [id: number | string];
  }
}

const execute = (name: string, ...args: readonly unknown[]): Promise<unknown> =>
  executeCommandWithContext(name, null, ...args);

const run = vi.fn((_context: unknown, ...args: readonly unknown[]): unknown => args);

beforeEach(() => {
  run.mockClear();
  for (const name of ["show", "open"]) unregisterCommand(name);
  registerCommand("show", run, null, { fromContent: true });
  registerCommand("open", run, { chat: "own" });
});

test.each([
  ["show", [["show"]]],
  ["show/12", [["show", "12"]]],
  ["showChatMessage//5", [["showChatMessage", "", "5"]]],
  ["show/", [["show", ""]]],
  ["open/https%3A%2F%2Fa.example%2F%3Fx%7Cy+z", [["open", "https://a.example/?x|y+z"]]],
  ["show/1/?a=1&b=x+y&a=2", [["show", "1", { a: "2", b: "x y" }]]],
  ["show/?", [["show", {}]]],
  ["?a=1", [["?a=1"]]],
  [
    "show/1|open/2",
    [
      ["show", "1"],
      ["open", "2"],
    ],
  ],
])("the command line %s", (line, calls) => {
  expect(parseCommandLine(line).map(({ name, args }) => [name, ...args])).toEqual(calls);
});

test("results: values and promises resolve, returned errors reject, exceptions are thrown", async () => {
  await expect(execute("show", 1)).resolves.toEqual([1]);
  await expect(execute("nothing")).resolves.toEqual(new Error("Unknown command 'nothing'."));
  run.mockReturnValueOnce(new Error("refused"));
  await expect(execute("show")).rejects.toThrow("refused");
  run.mockImplementationOnce(() => {
    throw new Error("broken");
  });
  expect(() => execute("show")).toThrow("broken");
  expect(() => executeCommandLine("show/%zz|show")).toThrow(URIError);
  expect(run).toHaveBeenCalledTimes(3);
  await expect(executeCommandLine("show/1|nothing")).resolves.toEqual([["1"], expect.any(Error)]);
});

test("the context contains the options from the last argument, the caller's members and the command's own ones", async () => {
  await executeCommandWithContext("open", { chat: "caller", member: 3 }, "x", { a: 1 });
  expect(run).toHaveBeenCalledWith({ options: { a: 1 }, chat: "own", member: 3 }, "x", { a: 1 });
  expect(registerCommand("open", () => "second")).toBe(false);
  await expect(execute("open", "first")).resolves.toEqual(["first"]);
});

test.each([
  ["open/1", 0],
  ["show/1|open/2", 1],
  ["show/1/?fromContent=", 1],
])(
  "content from other people can only run commands that are marked for it: %s",
  async (line, calls) => {
    const answers = [await executeCommandLine(line, { fromContent: true })].flat();
    expect(run).toHaveBeenCalledTimes(calls);
    expect(answers.at(-1) instanceof Error).toBe(line.includes("open"));
    for (const [context] of run.mock.calls) expect(context).toMatchObject({ fromContent: true });
  },
);

test("a link of other people can't run any number of commands", async () => {
  const line = Array(1000).fill("show").join("|");
  await expect(executeCommandLine(line, { fromContent: true })).resolves.toBeInstanceOf(Error);
  expect(run).not.toHaveBeenCalled();
});

test("extensions can run the allowed commands, and own those that they register", async () => {
  const granted = new Set(["ext.getExtension", "commander.executeCommand.extension.a.x"]);
  const call = connectExtensions(granted);

  expect(call("a", "commander.registerCommand", "x", run)).toBe(true);
  await expect(call("a", "commander.executeCommandLine", "~x/1")).resolves.toEqual(["1"]);
  expect(() => call("a", "commander.executeCommand", "open")).toThrow("has not permission");
  expect(call("b", "commander.unregisterCommand", "x")).toBe(false);
  granted.delete("ext.getExtension");
  expect(() => execute("extension.a.x")).toThrow('the extension "a" is not available');
  expect(call("a", "commander.unregisterCommand", "x")).toBe(true);
});

test("commands of extensions receive proxies, and commands of the client receive records", async () => {
  const call = connectExtensions(new Set(["ext.getExtension", "commander.executeCommand.show"]));
  const chat = new Entity({ gid: "c1" });
  call("a", "commander.registerCommand", "x", run);
  const element = { nodeType: 1 };
  await executeCommandWithContext("extension.a.x", { chat, element }, [chat], { wide: true });
  expect(run).toHaveBeenLastCalledWith(
    { chat: chat.proxy, element: undefined, options: { wide: true } },
    [chat.proxy],
    { wide: true },
  );
  run.mockReturnValueOnce({ chat });
  const answer = await call("a", "commander.executeCommand", "show", chat.proxy);
  expect(run.mock.lastCall?.[1]).toBe(chat);
  expect(answer).toEqual({ chat: chat.proxy });
  expect(call("a", "commander.unregisterCommand", "x")).toBe(true);
});

test("the type check rejects wrong arguments", async () => {
  const handler = (_context: unknown, id: number): number => id;
  // @ts-expect-error links would hand over a text
  registerCommand("test.number", handler, null, { fromContent: true });
  // @ts-expect-error the command may get a text
  registerCommand("test.text", handler, null, { fromContent: true });
  // @ts-expect-error
  await executeCommand("test.number", "12");
  // @ts-expect-error
  await executeCommand("test.text");
  // @ts-expect-error
  await executeCommand("test.txt", 12);
  await expect(executeCommand("test.text", 12)).resolves.toBe(12);
});
