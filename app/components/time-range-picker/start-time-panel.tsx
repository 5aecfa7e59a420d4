/*
 * Combines a calendar with columns of buttons for the hour and minute, and reports a complete time
 * after each press. The calendar supplies the day and the columns supply the time, so each handler
 * takes the other part from elsewhere: `choose` from `readTime`, the calendar's handler from
 * `selected`. The finish button only closes the panel, as everything has been reported by then.
 */
import dayjs, { type Dayjs } from "dayjs";
import { useState } from "react";
import Button from "@/components/button";
import { displayHide } from "@/components/display";
import { useLang } from "@/core/lang/lang-context";
import Calendar from "./calendar";
import "./time-range-picker.css";

export const PICKER_ID = "start-time-picker";

type Unit = "hour" | "minute";

/**
 * Hours from 0 to 23, and minutes from 0 to 55 in steps of 5.
 */
const CHOICES: Readonly<Record<Unit, readonly number[]>> = {
  hour: Array.from({ length: 24 }, (_, hour) => hour),
  minute: Array.from({ length: 12 }, (_, index) => index * 5),
};

interface StartTimePanelProps {
  /** The date in the field. */
  date: Dayjs;
  /** Returns the current value, which can be newer than `date`. */
  readTime: () => Dayjs;
  onChange: (time: Dayjs) => void;
}

/**
 * Compares whole days, so an earlier hour of today is still accepted. The current time is read on
 * each call, so the limit moves on at midnight.
 */
const isFromToday = (day: Dayjs): boolean => !day.isBefore(dayjs(), "day");

/** A calendar with columns for hours and minutes. */
export default function StartTimePanel({ date, readTime, onChange }: StartTimePanelProps) {
  const [lang] = useLang();
  // A minute such as 12 is kept although no button shows it as selected, and it stays until a
  // minute is pressed.
  const [selected, setSelected] = useState(() => {
    const time = readTime();
    return { hour: time.hour(), minute: time.minute() };
  });
  const choose = (unit: Unit, value: number): void => {
    setSelected({ ...selected, [unit]: value });
    // Starting from `date` would undo an earlier choice: if 5 May was open and 6 May has been
    // pressed, hour 17 must give 17:00 hours on 6 May, not on 5 May.
    onChange(readTime().set(unit, value));
  };
  const renderColumn = (unit: Unit) => {
    const name = lang.string(`common.time.${unit}`);
    return (
      // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
      <div className="time-column" role="group" aria-label={name}>
        <span className="muted small">{name}</span>
        <div className="scrollbar-hover">
          {CHOICES[unit].map((value) => {
            // At most one button per column is selected, so the id below is unique and can be used
            // for scrolling to it.
            const isSelected = value === selected[unit];
            return (
              <Button
                key={value}
                id={isSelected ? `time-picker-${unit}` : undefined}
                className={isSelected ? "primary" : "clean"}
                aria-pressed={isSelected}
                label={String(value).padStart(2, "0")}
                onClick={() => choose(unit, value)}
              />
            );
          })}
        </div>
      </div>
    );
  };
  return (
    <Calendar
      date={date}
      isValidDay={isFromToday}
      onChange={(day) => {
        // The calendar keeps the time it was opened with. If that was 09:12 and hour 17 was
        // pressed since, its day still says 09:12 and becomes 17:12 here.
        const { hour, minute } = selected;
        onChange(day.hour(hour).minute(minute));
      }}
    >
      <div className="time-panel">
        <div className="time-columns">
          {renderColumn("hour")}
          {renderColumn("minute")}
        </div>
        <Button
          className="primary"
          label={lang.string("common.finish")}
          onClick={() => displayHide(PICKER_ID)}
        />
      </div>
    </Calendar>
  );
}
