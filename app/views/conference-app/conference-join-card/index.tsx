import { type FormEvent, useRef, useState } from "react";
import Button from "@/components/button";
import { displayRemove } from "@/components/display";
import InputControl from "@/components/input-control";
import { joinConference } from "@/core/conference/conference-api";
import useLang from "@/views/common/use-lang";
import { CONFERENCE_CREATE_DIALOG_ID } from "@/views/conference-app/dialog-id";
import { readTypedNumber } from "./typed-number";
import "@/views/conference-app/conference-form.css";

const SHORTEST = 9;

/** Form for joining a meeting by its number. */
export default function ConferenceJoinCard() {
  const [lang] = useLang();
  const field = useRef<HTMLInputElement>(null);
  const [number, setNumber] = useState("");
  // Not called during input method composition, but when a word is finished.
  const follow = (typed: string): void => {
    const { digits, text, caret } = readTypedNumber(
      typed,
      field.current?.selectionStart ?? undefined,
    );
    setNumber(digits);
    if (!field.current || text === typed) return;
    field.current.value = text;
    field.current.setSelectionRange(caret, caret);
  };
  const join = (event: FormEvent): void => {
    event.preventDefault();
    void joinConference(number);
    displayRemove(CONFERENCE_CREATE_DIALOG_ID);
  };
  return (
    <form className="app-conference-join-card" onSubmit={join}>
      <InputControl
        autoFocus
        label={false}
        placeholder={lang.string("conference.numberInputTip")}
        inputProps={{ ref: field, inputMode: "numeric", autoComplete: "off" }}
        onChange={follow}
      />
      <Button
        type="submit"
        className="primary"
        label={lang.string("conference.joinConference")}
        disabled={number.length < SHORTEST}
      />
    </form>
  );
}
