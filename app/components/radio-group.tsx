import { type ChangeEvent, type HTMLAttributes, memo, useState } from "react";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import Radio, { type RadioProps } from "./radio";

export interface RadioGroupProps extends Omit<HTMLAttributes<HTMLDivElement>, "onChange"> {
  items: readonly RadioProps[];
  /** The selected value. */
  checked?: string | number | false;
  name?: string;
  /** Properties for all radio buttons. They override those of the items. */
  radioProps?: RadioProps;
  /** The value is always a text, even if the items have numbers. */
  onChange?: (value: string, event: ChangeEvent<HTMLInputElement>) => void;
}

function RadioGroup({
  items,
  checked = false,
  name,
  radioProps,
  onChange,
  className,
  children,
  ...rest
}: RadioGroupProps) {
  const [ownName] = useState(fuid);
  return (
    <div
      role="radiogroup"
      {...rest}
      className={classes("radio-group", className)}
      onChange={(event) => {
        const { target } = event;
        // Ignores other inputs within an item.
        if (target instanceof HTMLInputElement && target.type === "radio")
          onChange?.(target.value, event as unknown as ChangeEvent<HTMLInputElement>);
      }}
    >
      {items.map((item) => (
        <Radio
          key={item.value}
          name={name ?? ownName}
          checked={item.value === checked}
          {...item}
          {...radioProps}
        />
      ))}
      {children}
    </div>
  );
}

export default memo(RadioGroup);
