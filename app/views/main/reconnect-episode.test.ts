/*
 * Tests ReconnectEpisodes on a fake clock with mocked tools. Each simulated attempt records its
 * start time and then fails with the duration and code held in a shared variable, which tests
 * change before or during an episode. Tests drive the class through follow() and retryNow(),
 * advance the clock, and compare the recorded times, the state and the calls of the tools.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CodedError } from "@/utils/coded-error";
import { ReconnectEpisodes, type ReconnectTools } from "./reconnect-episode";

const MINUTE = 60_000;

/** Duration in milliseconds and error code of each attempt. */
let attempt = { time: 0, code: "SOCKET_CLOSED" };
let begun: number;
/** Start times of the attempts, in seconds after the connection was lost. */
let times: number[];

/**
 * Checked with satisfies instead of a type annotation, which keeps the mock types, so that tests
 * can read tools.reconnect.mock.
 */
const tools = {
  reconnect: vi.fn(() => {
    times.push(Math.round((Date.now() - begun) / 1000));
    const { time, code } = attempt;
    // No attempt succeeds, so an episode goes on until follow(false), a refusal or end().
    return new Promise<never>((_, reject) => {
      setTimeout(() => reject(new CodedError(code)), time);
    });
  }),
  logout: vi.fn(),
  readError: CodedError.create,
  tellRefusal: vi.fn(),
  describe: ({ code }) => code,
  setTrayToGray: vi.fn(),
  showWindow: vi.fn(),
  showWindowAfter: () => 3 * MINUTE,
} satisfies ReconnectTools;

let episodes: ReconnectEpisodes;

beforeEach(() => {
  // The clock must not start at 0, because the class uses a begunAt of 0 for "no episode".
  vi.useFakeTimers({ now: 1_000_000 });
  // Clears the recorded calls but keeps the implementations given above.
  vi.clearAllMocks();
  attempt = { time: 0, code: "SOCKET_CLOSED" };
  begun = Date.now();
  times = [];
  episodes = new ReconnectEpisodes(tools);
});

afterEach(() => {
  // Must come before the real timers return, because the ids to be cleared belong to the fake
  // clock.
  episodes.end();
  vi.useRealTimers();
});

test("the delay between attempts grows up to a minute, counted from the end of each attempt", async () => {
  episodes.follow(true);
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  // Failure n is followed by a wait of n × 5 seconds: 0, then +5, +10, +15 and +20.
  expect(times.slice(0, 5)).toEqual([0, 5, 15, 30, 50]);
  const waits = times.map((time, index) => time - (times[index - 1] ?? 0));
  expect(waits.slice(-2)).toEqual([60, 60]);
  // Sixteen attempts have failed by now, but the count stops at 12, which keeps the wait at 12 × 5
  // = 60 seconds.
  expect(episodes.getState().failures).toBe(12);
});

test("a slow server is shown after the first failure, when the delay begins", async () => {
  attempt.time = 16_000;
  episodes.follow(true);
  await vi.advanceTimersByTimeAsync(15_999);
  expect(episodes.getState().isShown).toBe(false);
  await vi.advanceTimersByTimeAsync(1);
  expect(episodes.getState()).toMatchObject({
    isShown: true,
    tick: 5,
    failMessage: "SOCKET_CLOSED",
  });
  expect(tools.setTrayToGray.mock.calls).toEqual([[true]]);
  await vi.advanceTimersByTimeAsync(5000);
  // The countdown pauses during an attempt, so the wait of 5 seconds starts at the failure: 16 + 5
  // = 21.
  expect(times).toEqual([0, 21]);
});

test("a short interruption isn't shown; a long one shows the bar and the window", async () => {
  episodes.follow(true);
  await vi.advanceTimersByTimeAsync(14_999);
  // The attempts at 0 and 5 seconds have failed, but failures within the first 15 seconds leave
  // the bar hidden and the tray unchanged.
  expect(episodes.getState()).toMatchObject({ isActive: true, isShown: false });
  expect(tools.setTrayToGray).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(3 * MINUTE);
  expect(episodes.getState().isShown).toBe(true);
  expect(tools.showWindow).toHaveBeenCalledTimes(1);
  // Many later attempts fail too, but the tray is only set at the first failure after the 15
  // seconds.
  expect(tools.setTrayToGray.mock.calls).toEqual([[true]]);
});

test("any other status stops reconnecting and its timers", async () => {
  episodes.follow(true);
  await vi.advanceTimersByTimeAsync(20_000);
  const { length } = tools.reconnect.mock.calls;
  episodes.follow(false);
  // Long enough for the window timer of 3 minutes and for further attempts, if one of the timers
  // were still running.
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(tools.reconnect).toHaveBeenCalledTimes(length);
  expect(tools.showWindow).not.toHaveBeenCalled();
  expect(tools.setTrayToGray).toHaveBeenLastCalledWith(false);
  expect(episodes.getState().isActive).toBe(false);
});

test("an attempt from an earlier interruption doesn't affect the current one", async () => {
  attempt.time = 4000;
  episodes.follow(true);
  await vi.advanceTimersByTimeAsync(1000);
  episodes.follow(false);
  episodes.follow(true);
  // end() keeps isConnecting, so the new episode waits for the attempt that is still running.
  expect(tools.reconnect).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(3000);
  // The old attempt fails at 4 seconds. Its begunAt belongs to the first episode, so the failure
  // isn't counted and the attempt that is due starts at once.
  expect(tools.reconnect).toHaveBeenCalledTimes(2);
  expect(episodes.getState()).toMatchObject({ failures: 0, failMessage: "" });
});

test("the user can start an attempt immediately, but only one at a time", async () => {
  episodes.follow(true);
  await vi.advanceTimersByTimeAsync(16_000);
  // The next regular attempt would start at 30 seconds. This one lasts longer than the second
  // advanced below, so it is still running at the check.
  attempt.time = 2000;
  const { length } = tools.reconnect.mock.calls;
  episodes.retryNow();
  episodes.retryNow();
  await vi.advanceTimersByTimeAsync(1000);
  expect(tools.reconnect).toHaveBeenCalledTimes(length + 1);
});

test.each(["HTTP_STATUS_401", "INVALID_TOKEN", "SER_ERR"])(
  "if a reconnect is refused with %s, the user is logged out once and sees the reason",
  async (code) => {
    attempt = { time: 100, code };
    episodes.follow(true);
    // Here the episode is already over when the refusal arrives at 100 ms; it must be handled
    // nevertheless. With SER_ERR the episode is still active.
    if (code !== "SER_ERR") setTimeout(() => episodes.follow(false), 99);
    await vi.advanceTimersByTimeAsync(10 * MINUTE);
    expect(tools.reconnect).toHaveBeenCalledTimes(1);
    expect(tools.logout).toHaveBeenCalledTimes(1);
    expect(tools.tellRefusal).toHaveBeenCalledWith(expect.objectContaining({ code }));
  },
);
