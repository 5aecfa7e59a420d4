/*
 * Offers a read-only field for the start time, which opens a panel with a calendar, and a select
 * box for the duration. Both values live in atoms of the caller. The duration is bound to its atom
 * directly, whereas the start time is read once and then kept in local state too, so each change
 * from the panel is written to both.
 */
import dayjs, { type Dayjs } from "dayjs";
import { type PrimitiveAtom, useAtom, useStore } from "jotai";
import { type KeyboardEvent, useRef, useState } from "react";
import { showContextMenu } from "@/components/context-menu";
import InputControl from "@/components/input-control";
import SelectBox from "@/components/select-box";
import { useLang } from "@/core/lang/lang-context";
import { scrollIntoView } from "@/utils/html-helper";

const START_TIME_FORMAT = "YYYY-MM-DD dddd HH:mm";

const DURATIONS = [
  [10, "common.time.duration.10minutes"],
  [15, "common.time.duration.15minutes"],
  [20, "common.time.duration.20minutes"],
  [30, "common.time.duration.30minutes"],
  [45, "common.time.duration.45minutes"],
  [60, "common.time.duration.1hour"],
  [120, "common.time.duration.2hours"],
] as const;

export interface TimeRangePickerProps {
  startTimeAtom: PrimitiveAtom<Dayjs>;
  /** In minutes. */
  timeRangeAtom: PrimitiveAtom<number>;
}

/** Scrolls to the selected hour and minute. */
export function showContextMenuCallback(): void {
  // `StartTimePanel` gives these ids to the selected buttons only. A minute such as 12 has no
  // button, so the lookup can return null.
  for (const id of ["time-picker-hour", "time-picker-minute"]) {
    scrollIntoView(document.getElementById(id), { block: "center", ifNeed: false });
  }
}

/** Selects a start time and a duration. */
export default function TimeRangePicker({ startTimeAtom, timeRangeAtom }: TimeRangePickerProps) {
  const [lang] = useLang();
  const store = useStore();
  const [timeRange, setTimeRange] = useAtom(timeRangeAtom);
  // Reading from the store doesn't subscribe to the atom: a start time that is set elsewhere later
  // doesn't redraw the field.
  const [time, setTime] = useState(() => store.get(startTimeAtom));
  // Existing dates keep their language, so it must be set again.
  const startTime = time.locale(dayjs.locale());
  const field = useRef<HTMLInputElement>(null);

  // The element for the panel is created once per opening, so its `date` stays as it was then.
  // That is why the panel also gets `readTime`, which asks the store for the latest value.
  const openPicker = async (): Promise<void> => {
    // Loaded on demand.
    const { default: StartTimePanel, PICKER_ID } = await import("./start-time-panel");
    showContextMenu(
      { triggerElement: field.current, direction: "below-left" },
      [],
      {
        id: PICKER_ID,
        content: (
          <StartTimePanel
            date={startTime}
            readTime={() => store.get(startTimeAtom)}
            onChange={(next) => {
              // The state redraws the field and the atom informs the rest of the program; neither
              // updates the other.
              setTime(next);
              store.set(startTimeAtom, next);
            }}
          />
        ),
      },
      showContextMenuCallback,
    );
  };
  const openByKey = (event: KeyboardEvent): void => {
    // Other keys, such as Tab, keep their effect. For these three the default is prevented, or
    // Space and ArrowDown could scroll the page and Enter could submit a form.
    if (!["Enter", " ", "ArrowDown"].includes(event.key)) return;
    event.preventDefault();
    openPicker();
  };
  // A duration outside the list, such as 25, gets a hidden option of its own. Without it, the
  // select box would have no option to match its value.
  const isOffered = DURATIONS.some(([minutes]) => minutes === timeRange);
  // The chosen duration goes through `Number`, so the atom holds a number even if the select box
  // passes a text.
  return (
    <>
      <InputControl
        name="startTime"
        label={lang.string("common.startTime")}
        value={startTime.format(START_TIME_FORMAT)}
        inputProps={{ ref: field, readOnly: true, onClick: openPicker, onKeyDown: openByKey }}
      />
      <div className="control">
        <label htmlFor="timeRange">{lang.string("conference.timeRange")}</label>
        <SelectBox
          name="timeRange"
          selectProps={{ id: "timeRange" }}
          value={timeRange}
          options={DURATIONS.map(([value, label]) => ({ value, label: lang.string(label) }))}
          onChange={(minutes) => setTimeRange(Number(minutes))}
        >
          {!isOffered && (
            <option value={timeRange} hidden>
              {timeRange} {lang.string("common.time.minute")}
            </option>
          )}
        </SelectBox>
      </div>
    </>
  );
}
