import {
  type FocusEvent,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { useLang } from "@/core/lang/lang-context";
import { DelayAction } from "@/utils/delay-action";
import { classes } from "@/utils/html-helper";
import { loadPinyin } from "@/utils/pinyin";
import Icon from "./icon";
import InputControl, { type InputControlHandle, type InputControlProps } from "./input-control";
import { pressable } from "./pressable";

export interface SearchControlHandle {
  /** Returns the text without surrounding spaces. */
  getValue(): string;
  isEmpty(): boolean;
  /** Clears the text and, by default, focuses the field. */
  handleOnClearBtnClick(focusAfter?: boolean): void;
  readonly inputControlRef: InputControlHandle | null;
}

export interface SearchControlProps
  extends Omit<InputControlProps, "value" | "onChange" | "onFocus" | "onBlur" | "ref"> {
  /** Called after typing has paused. */
  onSearchChange?: (text: string) => void;
  /** Duration of the pause in milliseconds. */
  changeDelay?: number;
  onFocus?: (event: FocusEvent<HTMLInputElement>) => void;
  onBlur?: (event: FocusEvent<HTMLInputElement>) => void;
  onFocusChange?: (hasFocus: boolean, event: FocusEvent<HTMLInputElement>) => void;
  ref?: Ref<SearchControlHandle>;
}

export default function SearchControl({
  onSearchChange,
  changeDelay = 100,
  onFocus,
  onBlur,
  onFocusChange,
  defaultValue = "",
  className,
  inputProps,
  children,
  ref,
  ...rest
}: SearchControlProps) {
  const [lang] = useLang();
  const [hasFocus, setHasFocus] = useState(false);
  const [isEmpty, setIsEmpty] = useState(!defaultValue);
  const text = useRef(defaultValue);
  const control = useRef<InputControlHandle>(null);
  const report = useRef<DelayAction<[], Promise<void>>>(null);
  const tell = useEffectEvent((found: string) => onSearchChange?.(found));
  useEffect(() => {
    report.current = new DelayAction(async (): Promise<void> => {
      // Without it, names in Chinese can't be found by their spelling.
      await loadPinyin().catch(console.warn);
      tell(text.current);
    }, changeDelay);
  }, [changeDelay]);

  const change = (next: string) => {
    control.current?.setValue(next);
    text.current = next;
    setIsEmpty(next === "");
    report.current?.do();
  };
  const clear = (focusAfter = true) => {
    change("");
    if (focusAfter) control.current?.focus();
  };
  useImperativeHandle(ref, () => ({
    getValue: () => text.current.trim(),
    isEmpty: () => text.current === "",
    handleOnClearBtnClick: clear,
    get inputControlRef() {
      return control.current;
    },
  }));

  return (
    <InputControl
      label={<Icon name="sprite-search" />}
      labelStyle={{ zIndex: 1 }}
      {...rest}
      value={undefined} // always uncontrolled, even if an extension passes a value
      ref={control}
      defaultValue={defaultValue}
      className={classes("search", className, hasFocus ? "focus" : "normal", { empty: isEmpty })}
      onChange={change}
      inputProps={{
        ...inputProps,
        "aria-label":
          inputProps?.["aria-label"] ?? (rest.placeholder || lang.string("common.search")),
        onInput: (event) => {
          inputProps?.onInput?.(event);
          // A Vietnamese word is being composed until the next space.
          if (lang.name === "vi") change(event.currentTarget.value);
        },
        onFocus: (event) => {
          setHasFocus(true);
          onFocus?.(event);
          onFocusChange?.(true, event);
          inputProps?.onFocus?.(event);
        },
        onBlur: (event) => {
          setHasFocus(false);
          onBlur?.(event);
          onFocusChange?.(false, event);
          inputProps?.onBlur?.(event);
        },
      }}
    >
      <Icon
        name="close"
        className="close state"
        aria-label={lang.string("common.delete")}
        {...pressable({ onClick: () => clear() }, "button")}
        onClick={() => clear()}
      />
      {children}
    </InputControl>
  );
}
