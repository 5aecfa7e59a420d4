/*
 * Draws a month as a grid of days and reports the day that is pressed. Two dates are kept apart:
 * the chosen one, which is reported, and the current one, which arrow keys and month buttons move
 * without reporting anything. Pressing a day sets both. `isValidDay` limits what can be pressed
 * and where the keys and buttons can lead.
 */
import dayjs, { type Dayjs } from "dayjs";
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import Button from "@/components/button";
import { classes } from "@/utils/html-helper";

export interface CalendarProps {
  date: Dayjs;
  isValidDay: (day: Dayjs) => boolean;
  onChange: (date: Dayjs) => void;
  /** Shown next to the month. */
  children?: ReactNode;
}

const WEEK = 7;
/**
 * Six weeks fit every month: one with 31 days that starts on the last day of a week needs 6 + 31 =
 * 37 cells, more than five weeks have. The fixed number also keeps the height constant.
 */
const DAYS_SHOWN = 6 * WEEK;
const KEY_STEPS: Readonly<Record<string, number>> = {
  ArrowLeft: -1,
  ArrowRight: 1,
  ArrowUp: -WEEK,
  ArrowDown: WEEK,
};

/** A calendar for selecting a day. Keeps the time of day. */
export default function Calendar({ date, isValidDay, onChange, children }: CalendarProps) {
  const [chosen, setChosen] = useState(date);
  /** The focused day, which determines the visible month. */
  const [current, setCurrent] = useState(date);
  const grid = useRef<HTMLDivElement>(null);
  // Tells the effect whether a key changed the current day. After a month button, focus must stay
  // on that button.
  const isMovedByKey = useRef(false);
  const today = dayjs();
  // The first cell is often in the previous month: January 2026 starts on a Thursday, so with
  // weeks from Sunday the grid starts on 28 December. The locale of the date sets the first day of
  // the week.
  const start = current.startOf("month").startOf("week");
  const days = Array.from({ length: DAYS_SHOWN }, (_, index) => start.add(index, "day"));

  // Focus has to wait for the new render, since the day may be in a month whose buttons didn't
  // exist before.
  useEffect(() => {
    if (!isMovedByKey.current) return;
    isMovedByKey.current = false;
    grid.current
      ?.querySelector<HTMLElement>(`[data-day="${current.format("YYYY-MM-DD")}"]`)
      ?.focus();
  }, [current]);

  const choose = (day: Dayjs): void => {
    // The day of the month must be set last. From 10 February 2026, setting day 31 first would
    // roll over to 3 March, before the month is even set.
    const next = chosen.year(day.year()).month(day.month()).date(day.date());
    setChosen(next);
    setCurrent(next);
    onChange(next);
  };
  const moveByKey = (event: KeyboardEvent): void => {
    const step = KEY_STEPS[event.key];
    if (!step) return;
    // Comes before the check of the day, so that the page doesn't scroll when the move is refused
    // either.
    event.preventDefault();
    const next = current.add(step, "day");
    if (!isValidDay(next)) return;
    isMovedByKey.current = true;
    setCurrent(next);
  };
  // A month can be opened if its last day is valid. If today is 15 May and days before it are
  // invalid, going back from 10 June leads to 10 May, which is invalid, so today becomes the
  // current day instead.
  const renderStep = (icon: string, target: Dayjs) => (
    <Button
      className="small"
      icon={icon}
      aria-label={target.format("YYYY-MM")}
      disabled={!isValidDay(target.endOf("month"))}
      onClick={() => setCurrent(isValidDay(target) ? target : today)}
    />
  );
  return (
    <div className="calendar">
      <div className="calendar-month">
        <div className="calendar-heading">
          {renderStep("chevron-double-left", current.subtract(1, "year"))}
          {renderStep("chevron-left", current.subtract(1, "month"))}
          <strong aria-live="polite">{current.format("YYYY-MM")}</strong>
          {renderStep("chevron-right", current.add(1, "month"))}
          {renderStep("chevron-double-right", current.add(1, "year"))}
        </div>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
        <div
          ref={grid}
          role="group"
          aria-label={current.format("YYYY-MM")}
          className="calendar-days"
          onKeyDown={moveByKey}
        >
          {days.slice(0, WEEK).map((day) => (
            <span key={day.day()} className="muted" aria-hidden="true">
              {day.format("dd")}
            </span>
          ))}
          {days.map((day) => {
            const isChosen = day.isSame(chosen, "day");
            // Only the current day can be reached with Tab; arrow keys lead to the others.
            return (
              <button
                key={day.format("YYYY-MM-DD")}
                type="button"
                data-day={day.format("YYYY-MM-DD")}
                aria-label={day.format("D dddd, YYYY-MM")}
                aria-pressed={isChosen}
                disabled={!isValidDay(day)}
                tabIndex={day.isSame(current, "day") ? 0 : -1}
                className={classes({
                  chosen: isChosen,
                  today: day.isSame(today, "day"),
                  outside: !day.isSame(current, "month"),
                })}
                onClick={() => choose(day)}
              >
                {day.date()}
              </button>
            );
          })}
        </div>
      </div>
      {children}
    </div>
  );
}
