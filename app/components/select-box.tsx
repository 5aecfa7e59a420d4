import {
  type ChangeEvent,
  type FocusEvent,
  type HTMLAttributes,
  type ReactNode,
  type Ref,
  type SelectHTMLAttributes,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { classes } from "@/utils/html-helper";

type OptionValue = string | number;
export type SelectOption =
  OptionValue | { readonly value: OptionValue; readonly label: ReactNode } | null | undefined;

export interface SelectBoxHandle {
  focus(): void;
}

export interface SelectBoxProps
  extends Omit<HTMLAttributes<HTMLDivElement>, "onChange" | "onFocus" | "onBlur"> {
  name?: string;
  value?: OptionValue;
  options?: readonly SelectOption[];
  onChange?: (value: string, event: ChangeEvent<HTMLSelectElement>) => void;
  onFocus?: (event: FocusEvent<HTMLSelectElement>) => void;
  onBlur?: (event: FocusEvent<HTMLSelectElement>) => void;
  selectProps?: SelectHTMLAttributes<HTMLSelectElement>;
  selectClassName?: string;
  ref?: Ref<SelectBoxHandle>;
}

function renderOption(option: SelectOption): ReactNode {
  if (option === null || option === undefined || option === "") return null;
  const { value, label } = typeof option === "object" ? option : { value: option, label: option };
  return (
    <option key={String(value)} value={value}>
      {label}
    </option>
  );
}

export default function SelectBox({
  name,
  value = "",
  options = [],
  onChange,
  onFocus,
  onBlur,
  selectProps,
  selectClassName = "-rounded",
  className,
  children,
  ref,
  ...rest
}: SelectBoxProps) {
  const select = useRef<HTMLSelectElement>(null);
  const [hasFocus, setHasFocus] = useState(false);
  const [isEmpty, setIsEmpty] = useState(value === "");
  useImperativeHandle(ref, () => ({ focus: () => select.current?.focus() }), []);
  return (
    <div
      {...rest}
      className={classes("select", className, hasFocus ? "focus" : "normal", { empty: isEmpty })}
    >
      <select
        name={name}
        value={value}
        className={selectClassName}
        onChange={(event) => {
          setIsEmpty(event.target.value === "");
          onChange?.(event.target.value, event);
        }}
        onFocus={(event) => {
          setHasFocus(true);
          onFocus?.(event);
        }}
        onBlur={(event) => {
          setHasFocus(false);
          onBlur?.(event);
        }}
        {...selectProps}
        ref={select}
      >
        {options.map(renderOption)}
        {children}
      </select>
    </div>
  );
}
