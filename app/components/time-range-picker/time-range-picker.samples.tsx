/*
 * Shows the picker with a start in half an hour and a duration of 30 minutes.
 */
import dayjs from "dayjs";
import { atom } from "jotai";
import type { SampleSet } from "@/components/samples";
import { useLang } from "@/core/lang/lang-context";
import TimeRangePicker from ".";
import { setDateLocale } from "./date-locale";

const startTimeAtom = atom(dayjs().add(30, "minute"));
const timeRangeAtom = atom(30);

function Picker() {
  const [, langName] = useLang();
  // Must run before the picker renders, since that reads the global date language while rendering.
  setDateLocale(langName);
  return <TimeRangePicker startTimeAtom={startTimeAtom} timeRangeAtom={timeRangeAtom} />;
}

export default {
  title: "Time-range picker",
  samples: { picker: { title: "Start and duration", draw: () => <Picker /> } },
} satisfies SampleSet;
