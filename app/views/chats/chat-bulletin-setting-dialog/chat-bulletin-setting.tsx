import { useId, useState } from "react";
import InputControl from "@/components/input-control";
import RadioGroup from "@/components/radio-group";
import SelectBox from "@/components/select-box";
import type { ChatBulletinSetting } from "@/core/profile/user-config";
import { nameTimeUnit } from "@/utils/time-unit";
import useLang from "@/views/common/use-lang";
import "./chat-bulletin-setting.css";

export interface ChatBulletinSettingFormProps {
  /** Initial values of the form. */
  setting: ChatBulletinSetting;
  onChange: (setting: ChatBulletinSetting) => void;
}

const TYPES = ["notice", "bulletin"] as const;
const UNITS = ["minute", "hour", "day", "week"] as const;

/** Returns 1 for an empty field and for numbers below 1. */
function readDuration(text: string): number {
  const duration = Math.floor(Number(text));
  return Number.isSafeInteger(duration) ? Math.max(1, duration) : 1;
}

export default function ChatBulletinSettingForm({
  setting,
  onChange,
}: ChatBulletinSettingFormProps) {
  const [lang, langName] = useLang();
  const id = useId();
  const [held, setHeld] = useState(setting);
  const { type, duration, unit } = held;
  const change = (changes: Partial<ChatBulletinSetting>): void => {
    const next = { ...held, ...changes };
    setHeld(next);
    onChange(next);
  };
  return (
    <div className="app-chat-bulletin-settings">
      <div className="control">
        <span id={id}>{lang.string("chat.bulletin.type")}</span>
        <RadioGroup
          aria-labelledby={id}
          checked={type}
          items={TYPES.map((value) => ({
            value,
            label: lang.string(`chat.bulletin.type.${value}`),
          }))}
          onChange={(value) => change({ type: TYPES.find((name) => name === value) ?? type })}
        />
      </div>
      <InputControl
        label={lang.string("chat.bulletin.expiryDate")}
        inputType="number"
        defaultValue={String(setting.duration)}
        inputProps={{ min: 1 }}
        onChange={(text) => change({ duration: readDuration(text) })}
      />
      <SelectBox
        value={unit}
        options={UNITS.map((value) => ({ value, label: nameTimeUnit(value, duration, langName) }))}
        selectProps={{ "aria-label": lang.string("chat.bulletin.expiryDate") }}
        onChange={(value) => change({ unit: UNITS.find((name) => name === value) ?? unit })}
      />
    </div>
  );
}
