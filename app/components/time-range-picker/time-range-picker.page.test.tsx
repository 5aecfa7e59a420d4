/*
 * Tests the picker in a real browser page and the text for a duration. The first test is one
 * continuous session: it opens the panel by keyboard, changes hour, minute, day and duration in
 * turn, and closes it, so each step relies on the ones before. The second checks
 * `calculateDuration` with a table of minutes.
 */
import { draw, stage } from "@tests/stage";
import dayjs from "dayjs";
import { atom, createStore, Provider } from "jotai";
import { flushSync } from "react-dom";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { calculateDuration } from "@/components/utils/calculate-duration";
import { initLang } from "@/core/lang";
import "@/style/index.css";
import TimeRangePicker from ".";

test("the start is selected by day, hour and minute, and changing one keeps the others", async () => {
  await initLang();
  const store = createStore();
  // A day in the future can be selected whatever the time of the test. Neither minute 12 nor the
  // duration 25 is among the offered choices, so the test also covers values outside the lists.
  const tomorrow = dayjs().add(1, "day").hour(9).minute(12).second(0);
  const [startTimeAtom, timeRangeAtom] = [atom(tomorrow), atom(25)];
  draw(
    <Provider store={store}>
      <TimeRangePicker startTimeAtom={startTimeAtom} timeRangeAtom={timeRangeAtom} />
    </Provider>,
  );
  const field = stage.querySelector("#startTime") as HTMLInputElement;
  field.focus();
  await userEvent.keyboard("{Enter}");
  // Looked up anew each time, because the panel doesn't exist before it is opened or after it is
  // closed.
  const panel = () => document.getElementById("start-time-picker");
  // The panel is imported on demand, so it appears some time after the key press.
  await expect.poll(() => panel()?.querySelector("#time-picker-hour")?.textContent).toBe("09");
  const press = (selector: string, text: string) => {
    const buttons = [...(panel()?.querySelectorAll<HTMLElement>(selector) ?? [])];
    // `flushSync` renders before the next press. Otherwise, pressing the minute would start from a
    // selection that still has the old hour.
    flushSync(() => buttons.find((button) => button.textContent === text)?.click());
  };
  // Gives undefined if the day isn't in the grid, so expecting false also proves that it is shown.
  const isDisabled = (day: dayjs.Dayjs) =>
    panel()?.querySelector<HTMLButtonElement>(`[data-day="${day.format("YYYY-MM-DD")}"]`)?.disabled;
  expect(isDisabled(tomorrow)).toBe(false);

  press(".time-column:first-child button", "17");
  press(".time-column:last-child button", "35");
  const later = tomorrow.add(1, "day").hour(17).minute(35);
  panel()
    ?.querySelector<HTMLElement>(`[data-day="${tomorrow.format("YYYY-MM-DD")}"]`)
    ?.focus();
  // The arrow moves the focus to the next day, and the space at the end of the text presses it.
  await userEvent.keyboard("{ArrowRight} ");
  expect(store.get(startTimeAtom).format("YYYY-MM-DD HH:mm")).toBe(
    later.format("YYYY-MM-DD HH:mm"),
  );
  expect(field.value).toBe(later.format("YYYY-MM-DD dddd HH:mm"));

  const duration = stage.querySelector("#timeRange") as HTMLSelectElement;
  expect(duration.value).toBe("25");
  await userEvent.selectOptions(duration, "120");
  expect(store.get(timeRangeAtom)).toBe(120);
  press("button", "完成");
  await expect.poll(panel).toBeNull();
});

// Covers both units, a negative difference, a missing hour and no time at all. For 0 both parts
// are empty and trimmed away, which leaves the two spaces inside the brackets.
test.each([
  [90, "( 1 小时 30 分钟 )"],
  [-60, "( 1 小时 )"],
  [45, "( 45 分钟 )"],
  [0, "(  )"],
])("%i minutes are displayed as %j", (minutes, text) => {
  const start = dayjs("2026-03-04 10:00");
  // The table is written with normal spaces for legibility, but the result has non-breaking ones.
  const unbroken = text.replaceAll(" ", "\u00a0");
  expect(calculateDuration(start, start.add(minutes, "minute"))).toBe(unbroken);
});
