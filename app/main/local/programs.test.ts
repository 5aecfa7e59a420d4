import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import type { ProcessEvent } from "@/constants/channel-data";
import { endPrograms, execute, startProgram } from "./programs";

class Page extends EventEmitter {
  readonly events: ProcessEvent[] = [];
  send(_channel: string, _id: number, event: ProcessEvent) {
    this.events.push(event);
  }
  isDestroyed = () => false;
  hasEnded = () => this.events.at(-1)?.type === "close";
}

test("a page receives the output and exit code of its program", async () => {
  const page = new Page();
  startProgram(page, 1, "sh", ["-c", "echo 中文; echo no >&2; exit 3"]);
  await vi.waitUntil(page.hasEnded);
  expect(page.events).toContainEqual({ type: "stdout", text: "中文\n" });
  expect(page.events).toContainEqual({ type: "stderr", text: "no\n" });
  expect(page.events.at(-1)).toEqual({ type: "close", code: 3, signal: null });
});

test("starting a missing program reports an error and the end", async () => {
  const page = new Page();
  startProgram(page, 1, "no-such-program", []);
  await vi.waitUntil(page.hasEnded);
  expect(page.events[0]).toMatchObject({ type: "error", error: { code: "ENOENT" } });
});

test.each([
  ["closes", (page: Page) => page.emit("destroyed")],
  ["loads anew", (page: Page) => endPrograms(page)],
])("a program and its child processes end when the page %s", async (_, leave) => {
  const page = new Page();
  const line = execute(page, "sleep 60 & sleep 60");
  leave(page);
  expect((await line).error).toMatchObject({ code: "SIGTERM" });
});

test("a shell command returns its output, also if it fails", async () => {
  expect(await execute(new Page(), "echo out && exit 2")).toMatchObject({
    error: { code: 2 },
    stdout: "out\n",
  });
});
