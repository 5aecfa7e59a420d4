import dayjs from "dayjs";
import { atom } from "jotai";
import type { SampleSet } from "@/components/samples";
import TimeRangePicker from ".";

const startTimeAtom = atom(dayjs().add(30, "minute"));
const timeRangeAtom = atom(30);

export default {
  title: "Time-range picker",
  samples: {
    picker: {
      title: "Start and duration",
      draw: () => <TimeRangePicker startTimeAtom={startTimeAtom} timeRangeAtom={timeRangeAtom} />,
    },
  },
} satisfies SampleSet;
