import { type ReactNode, useId } from "react";
import Button from "@/components/button";
import Checkbox from "@/components/checkbox";
import HotkeyInputControl from "@/components/hotkey-input-control";
import SelectBox from "@/components/select-box";
import { lang } from "@/core/lang";
import { classes } from "@/utils/html-helper";
import type { SetSettings, SettingItem } from "./sections";

export interface SettingControlProps {
  item: SettingItem;
  value: unknown;
  set: SetSettings;
}

const textOf = (value: unknown): string => String(value ?? "");

function renderZoom(id: string, value: unknown, change: (value: string) => void): ReactNode {
  const factor = Number(value) || 1;
  return (
    <div className="app-setting-zoom">
      <input
        id={id}
        type="range"
        min="0.50"
        max="2.00"
        step="0.10"
        value={factor}
        onChange={({ currentTarget }) => change(currentTarget.value)}
      />
      <output htmlFor={id}>{Math.round(factor * 100)}%</output>
    </div>
  );
}

/** Control and label of a setting. */
export default function SettingControl({ item, value, set }: SettingControlProps) {
  const id = useId();
  const { key, caption, isIndented } = item;
  const className = classes({ indented: isIndented });
  const change = (next: unknown) => set({ [key]: next });
  if (item.kind === "checkbox") {
    return (
      <Checkbox className={className} label={caption} checked={value === true} onChange={change} />
    );
  }
  if (item.kind === "hotkey") {
    return (
      <HotkeyInputControl
        label={caption}
        defaultValue={textOf(value)}
        onlyMotifyKeysText={lang.string("setting.hotkeys.cantSetOnlyModifyKeys")}
        onChange={change}
      />
    );
  }
  if (item.kind === "button") {
    return (
      <div className="app-setting-action">
        <Button label={caption} aria-describedby={id} onClick={() => item.press(set)} />
        <small id={id} className="muted">
          {item.tip}
        </small>
      </div>
    );
  }
  return (
    <div className={classes("control", className)}>
      <label htmlFor={id}>{caption}</label>
      {item.kind === "zoom" ? (
        renderZoom(id, value, change)
      ) : (
        <SelectBox
          value={item.chosen ?? textOf(value)}
          options={item.choices}
          selectProps={{ id }}
          onChange={change}
        />
      )}
    </div>
  );
}
