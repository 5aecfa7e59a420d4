import { afterEach, expect, test, vi } from "vitest";

afterEach(() => {
  vi.unstubAllEnvs();
  vi.resetModules();
});

test("without PERF, no marks are set", async () => {
  vi.stubEnv("PERF", "");
  const { PERF_MARK, PERF_HAS_MARK } = await import("./perf");
  expect(PERF_MARK("begin")).toBeUndefined();
  expect(PERF_HAS_MARK("begin")).toBe(false);
  expect(globalThis).toMatchObject({ PERF: false, PERF_MARK, cmdHandlers: null });
});

test("a start mark is used for one measure", async () => {
  vi.stubEnv("PERF", "1");
  const { PERF_MARK, PERF_HAS_MARK } = await import("./perf");
  PERF_MARK("begin");
  expect(PERF_MARK("end", "begin", "time")?.measure?.name).toBe("time:begin-end");
  expect(PERF_HAS_MARK("begin")).toBe(false);
  expect(PERF_MARK("end", "begin", "time")).toBeUndefined();
  expect(PERF_MARK("end", "begin", "time", false)).toEqual({ mark: expect.anything() });
});

test("the measuring tool gets a reply to each command", async () => {
  vi.stubEnv("PERF", "1");
  const { initPerf, PERF_MARK } = await import("./perf");
  const send = vi.fn();
  let receive: (message: unknown) => void = () => {};
  initPerf("main", {
    send,
    on: (listener) => {
      receive = listener;
    },
    cmdHandlers: { double: (value: number) => value * 2 },
  });
  receive({ type: "cmd", mid: 1, cmd: "double", args: [4] });
  receive({ type: "cmd", mid: 2, cmd: "toString" });
  receive({ type: "cmd", mid: 3, cmd: "mark", args: ["begin"] });
  expect(PERF_MARK("end", "begin")?.measure?.name).toBe(":begin-end");
  await vi.waitFor(() => {
    expect(send).toHaveBeenCalledWith({ type: "cmd", mid: 1, resolve: 8, process: "main" });
    expect(send).toHaveBeenCalledWith(
      expect.objectContaining({
        mid: 2,
        reject: expect.objectContaining({ message: 'Invalid command name "toString".' }),
      }),
    );
  });
});
