import {
  type ChangeEvent,
  type HTMLAttributes,
  type InputHTMLAttributes,
  isValidElement,
  memo,
  type ReactElement,
  type ReactNode,
} from "react";
import { classes } from "@/utils/html-helper";
import useUid from "./hooks/use-uid";

type RadioValue = string | number;

export interface RadioProps extends Omit<HTMLAttributes<HTMLDivElement>, "onChange" | "children"> {
  name?: string;
  value?: RadioValue;
  checked?: boolean;
  disabled?: boolean;
  label?: ReactNode;
  inputProps?: InputHTMLAttributes<HTMLInputElement>;
  onChange?: (
    name: string | undefined,
    value: RadioValue | undefined,
    checked: boolean,
    event: ChangeEvent<HTMLInputElement>,
  ) => void;
  children?: ReactElement | ((checked: boolean, props: RadioProps) => ReactNode);
}

function renderChildren(props: RadioProps): ReactNode {
  const { children, checked = false } = props;
  if (typeof children === "function") return children(checked, props);
  return isValidElement(children) ? children : null;
}

function Radio(props: RadioProps) {
  const {
    name,
    value,
    checked = false,
    disabled = false,
    label,
    inputProps,
    onChange,
    className,
    children: _children,
    ...rest
  } = props;
  const id = useUid();
  return (
    <div {...rest} className={classes("radio", className, { checked, disabled })}>
      <input
        type="radio"
        id={id}
        name={name}
        value={value}
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange?.(name, value, event.target.checked, event)}
        {...inputProps}
      />
      {label !== null && label !== undefined && <label htmlFor={id}>{label}</label>}
      {renderChildren(props)}
    </div>
  );
}

export default memo(Radio);
