/*
 * Draws a controlled checkbox with an optional label and description. The state stays with the
 * parent, which gets the new value through `onChange` and has to pass it back as `checked`.
 */
import { type ChangeEvent, type InputHTMLAttributes, memo, type ReactNode } from "react";
import { classes } from "@/utils/html-helper";
import useUid from "./hooks/use-uid";

export interface CheckboxProps extends Omit<InputHTMLAttributes<HTMLInputElement>, "onChange"> {
  checked?: boolean;
  /** Some of the items that the checkbox represents are checked. */
  indeterminate?: boolean;
  label?: ReactNode;
  description?: ReactNode;
  onChange?: (checked: boolean, event: ChangeEvent<HTMLInputElement>) => void;
  inputClassName?: string;
}

function Checkbox({
  checked = false,
  indeterminate = false,
  label,
  description,
  onChange,
  className,
  inputClassName,
  ...rest
}: CheckboxProps) {
  // Set after the other attributes, so it replaces an `id` from the caller and the label always
  // points to this input.
  const id = useUid();
  const hasLabel = label !== null && label !== undefined;
  return (
    <div className={classes("checkbox", className, { checked, indeterminate })}>
      <input
        {...rest}
        type="checkbox"
        id={id}
        className={inputClassName}
        checked={checked}
        ref={(input) => {
          // HTML has no attribute for this state, so it is set as a property of the element. The
          // inline function is new after each render, which makes React apply the current value.
          if (input) input.indeterminate = indeterminate;
        }}
        onChange={(event) => onChange?.(event.target.checked, event)}
      />
      {hasLabel && (
        <label htmlFor={id} className={description ? "-inline-block" : "-block"}>
          {label}
        </label>
      )}
      {description && <span className="text-gray"> ({description})</span>}
    </div>
  );
}

export default memo(Checkbox);
