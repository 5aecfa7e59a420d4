import { type KeyboardEvent, type Ref, useImperativeHandle, useState } from "react";
import { classes } from "@/utils/html-helper";
import { formatKeyDecoration, getKeyDecoration, isOnlyModifyKeys } from "@/utils/shortcut";
import InputControl, { type InputControlProps } from "./input-control";

export interface HotkeyInputControlHandle {
  /** The recorded keys, such as "Ctrl+Shift+A". */
  getValue(): string;
}

export interface HotkeyInputControlProps
  extends Omit<InputControlProps, "value" | "onChange" | "ref"> {
  onChange?: (hotkey: string) => void;
  /** The warning while nothing but modifiers is recorded. */
  onlyMotifyKeysText?: string;
  ref?: Ref<HotkeyInputControlHandle>;
}

/** Records the keys that are pressed in it. */
export default function HotkeyInputControl({
  defaultValue = "",
  onChange,
  onlyMotifyKeysText = "",
  className,
  inputProps,
  ref,
  ...rest
}: HotkeyInputControlProps) {
  const [hotkey, setHotkey] = useState(() => formatKeyDecoration(defaultValue));
  const [warning, setWarning] = useState("");
  useImperativeHandle(ref, () => ({ getValue: () => hotkey }), [hotkey]);

  const record = (next: string) => {
    setHotkey(next);
    onChange?.(next);
  };
  const handleKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.code === "Backspace") {
      setWarning("");
      record("");
      return;
    }
    event.preventDefault();
    event.stopPropagation();
    const next = getKeyDecoration(event);
    setWarning(isOnlyModifyKeys(next) ? onlyMotifyKeysText : "");
    record(next);
  };
  return (
    <InputControl
      {...rest}
      value={hotkey}
      placeholder={defaultValue}
      className={classes(className, { "has-error": warning !== "" })}
      helpText={warning}
      inputProps={{
        onKeyDown: handleKeyDown,
        onBlur: () => {
          if (isOnlyModifyKeys(hotkey)) record("");
        },
        ...inputProps,
      }}
    />
  );
}
