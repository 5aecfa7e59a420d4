import { atom, useStore } from "jotai";
import { type KeyboardEvent, useId, useState } from "react";
import { displayHide } from "@/components/display";
import InputControl from "@/components/input-control";
import { isComposing } from "@/components/keys";
import { showConfirm } from "@/components/modal";
import SelectBox from "@/components/select-box";
import TimeRangePicker from "@/components/time-range-picker";
import { setDateLocale } from "@/components/time-range-picker/date-locale";
import { type Conference, ConferenceType } from "@/core/conference/conference";
import { isCurrentUser } from "@/core/profile";
import { perform } from "@/core/server/perform";
import DialogActionButtons from "@/views/common/dialog-action-buttons";
import useLang from "@/views/common/use-lang";
import { CONFERENCE_CREATE_DIALOG_ID } from "@/views/conference-app/dialog-id";
import { WebLinkChoice } from "@/views/conference-app/yes-no-choice";
import { readTimes } from "./meeting-times";
import PeopleField from "./people-field";
import {
  type ConferenceForm,
  getDefaultTopic,
  planFromForm,
  startFromForm,
} from "./submit-conference";
import "@/views/conference-app/conference-form.css";

export interface ConferenceCreateCardProps {
  type: "create" | "edit";
  conferenceType: "default" | "scheduled";
  /** The meeting to edit. */
  conference?: Conference;
}

const LONGEST_TOPIC = 16;
const LONGEST_NOTE = 150;
const NOTE_ROWS = 5;

/** Minutes before the start. */
const REMINDERS = [
  [0, "none"],
  [5, "5Minutes"],
  [10, "10Minutes"],
  [15, "15Minutes"],
  [30, "30Minutes"],
  [60, "1Hour"],
  [120, "2Hours"],
  [1440, "1Day"],
  [2880, "2Days"],
] as const;

type Values = Omit<ConferenceForm, "start" | "minutes">;

const readValues = (conference?: Conference): Values => ({
  topic: conference?.topic ?? "",
  reminder: conference?.reminderTime ?? 10,
  participants: conference?.invitee.filter((id) => !isCurrentUser(id)) ?? [],
  note: conference?.note ?? "",
  isInner: conference?.isInner ?? false,
});

/** The time picker requires atoms. */
function createTimeAtoms(conference?: Conference) {
  const { start, minutes } = readTimes(conference);
  return { start, minutes, startTimeAtom: atom(start), timeRangeAtom: atom(minutes) };
}

function ReminderField({ value, onChange }: { value: number; onChange: (value: number) => void }) {
  const [lang] = useLang();
  const id = useId();
  const isOffered = REMINDERS.some(([minutes]) => minutes === value);
  return (
    <div className="control">
      <label htmlFor={id}>{lang.string("conference.reminderTime")}</label>
      <SelectBox
        selectProps={{ id }}
        value={value}
        options={REMINDERS.map(([minutes, name]) => ({
          value: minutes,
          label: lang.string(`conference.reminderTime.${name}`),
        }))}
        onChange={(minutes) => onChange(Number(minutes))}
      >
        {!isOffered && (
          <option value={value} hidden>
            {value} {lang.string("common.time.minute")}
          </option>
        )}
      </SelectBox>
    </div>
  );
}

/**
 * Form for starting, planning or editing a meeting. It stays open until the server has accepted the
 * meeting.
 */
export default function ConferenceCreateCard({
  type,
  conferenceType,
  conference,
}: ConferenceCreateCardProps) {
  const [lang] = useLang();
  // Must be set before the time picker formats the weekday.
  setDateLocale(lang.name);
  const noteID = useId();
  const store = useStore();
  const [values, setValues] = useState(() => readValues(conference));
  const [times] = useState(() => createTimeAtoms(conference));
  const [isTouched, setTouched] = useState(false);
  const [isSending, setSending] = useState(false);
  const isPlanned = conferenceType === ConferenceType.scheduled;

  const set = (changes: Partial<Values>): void => setValues((last) => ({ ...last, ...changes }));
  const change = (changes: Partial<Values>): void => {
    set(changes);
    setTouched(true);
  };
  const readForm = (): ConferenceForm => ({
    ...values,
    start: store.get(times.startTimeAtom),
    minutes: store.get(times.timeRangeAtom),
  });
  const close = () => displayHide(CONFERENCE_CREATE_DIALOG_ID);
  const submit = async (): Promise<void> => {
    setSending(true);
    const form = readForm();
    const isDone = await perform(() =>
      isPlanned ? planFromForm(form, conference) : startFromForm(form),
    );
    setSending(false);
    if (isDone) close();
  };
  const cancel = async (): Promise<void> => {
    const { start, minutes } = readForm();
    const isChanged = isTouched || start !== times.start || minutes !== times.minutes;
    const question = lang.string("conference.appointment.cancelConfirm");
    if (!isChanged || (await showConfirm(question))) close();
  };
  /** Asks before Escape discards the form. Otherwise, the dialog would close immediately. */
  const cancelByKey = (event: KeyboardEvent): void => {
    const isOfSelect = event.target instanceof Element && event.target.matches("select:open");
    if (event.key !== "Escape" || isComposing(event) || isOfSelect) return;
    event.preventDefault();
    void cancel();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: handles a key of its fields
    <div className="app-conference-form" onKeyDown={cancelByKey}>
      <InputControl
        label={lang.string("conference.topic")}
        autoFocus
        placeholder={getDefaultTopic(conferenceType)}
        value={values.topic}
        inputProps={{ maxLength: LONGEST_TOPIC }}
        onChange={(topic) => change({ topic })}
      />
      {isPlanned && <TimeRangePicker {...times} />}
      <PeopleField
        people={values.participants}
        onChoose={(participants) => change({ participants })}
        onRemove={(person) =>
          set({ participants: values.participants.filter((id) => id !== person) })
        }
      />
      {isPlanned && (
        <ReminderField value={values.reminder} onChange={(reminder) => change({ reminder })} />
      )}
      <div className="control">
        <label htmlFor={noteID}>{lang.string("common.notes")}</label>
        <textarea
          id={noteID}
          className="input"
          rows={NOTE_ROWS}
          maxLength={LONGEST_NOTE}
          value={values.note}
          onChange={({ target }) => change({ note: target.value })}
        />
      </div>
      {(type === "create" || conference?.status === "notStarted") && (
        <WebLinkChoice isInner={values.isInner} onChange={(isInner) => set({ isInner })} />
      )}
      <DialogActionButtons
        className="-justify-end"
        onClickPrimary={isSending ? null : () => void submit()}
        onClickCancel={() => void cancel()}
      />
    </div>
  );
}
