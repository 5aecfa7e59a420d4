import { type KeyboardEvent, type Ref, useImperativeHandle, useRef, useState } from "react";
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
  /** Warning shown while only modifiers are recorded. */
  onlyMotifyKeysText?: string;
  ref?: Ref<HotkeyInputControlHandle>;
}

/**
 * An input that records a hotkey. Pressing Tab twice restores the old value and leaves the field.
 */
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
  const beforeTab = useRef(hotkey);
  const wasTab = useRef(false);
  useImperativeHandle(ref, () => ({ getValue: () => hotkey }), [hotkey]);

  const record = (next: string) => {
    setHotkey(next);
    onChange?.(next);
  };
  const handleKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const isTab = event.key === "Tab";
    if (event.nativeEvent.code === "Backspace" || (isTab && wasTab.current)) {
      if (!isTab) beforeTab.current = "";
      wasTab.current = false;
      setWarning("");
      record(beforeTab.current);
      return;
    }
    const next = getKeyDecoration(event);
    // Confirms the dialog. As a system-wide shortcut, it would be missing in all programs.
    if (next === "Enter") return;
    event.preventDefault();
    event.stopPropagation();
    const isComplete = !isOnlyModifyKeys(next);
    if (isComplete) wasTab.current = isTab;
    if (isComplete && !isTab) beforeTab.current = next;
    setWarning(isComplete ? "" : onlyMotifyKeysText);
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
          wasTab.current = false;
          if (!isOnlyModifyKeys(hotkey)) return;
          beforeTab.current = "";
          record("");
        },
        ...inputProps,
      }}
    />
  );
}
