import type { FormHTMLAttributes, HTMLInputTypeAttribute, ReactNode, Ref } from "react";
import InputControl from "./input-control";

/** A form field described by a server or an extension. Other members become attributes. */
export interface FormField {
  readonly type?: HTMLInputTypeAttribute;
  readonly name: string;
  readonly label?: ReactNode;
  readonly value?: string;
  readonly helpText?: ReactNode;
  readonly addon?: ReactNode;
  readonly [attribute: string]: unknown;
}

export interface DynamicFormProps extends FormHTMLAttributes<HTMLFormElement> {
  inputProps: readonly FormField[];
  dataHandler?: (data: Record<string, string>) => unknown;
  ref?: Ref<HTMLFormElement>;
}

const FORBIDDEN = new Set([
  "children",
  "ref",
  "key",
  "style",
  // Could position the field over the whole window.
  "class",
  "classname",
  "id",
  "form",
  "dangerouslysetinnerhtml",
  "src",
  "srcset",
  "href",
  "action",
  "formaction",
]);

/**
 * Filters attributes of untrusted descriptions. Keeps simple values, but no event handlers or
 * addresses.
 */
export function safeAttributes(members: Readonly<Record<string, unknown>>) {
  return Object.fromEntries(
    Object.entries(members).filter(([name, value]) => {
      const plainName = name.toLowerCase();
      const isPlain = ["string", "number", "boolean"].includes(typeof value);
      return isPlain && !plainName.startsWith("on") && !FORBIDDEN.has(plainName);
    }),
  );
}

/** Returns the form's texts by field name, without files. */
function collect(form: HTMLFormElement): Record<string, string> {
  const texts = [...new FormData(form)].filter(
    (entry): entry is [string, string] => typeof entry[1] === "string",
  );
  return Object.fromEntries(texts);
}

export default function DynamicForm({ inputProps, dataHandler, ...rest }: DynamicFormProps) {
  return (
    <form
      {...rest}
      onSubmit={(event) => {
        event.preventDefault();
        dataHandler?.(collect(event.currentTarget));
      }}
    >
      {inputProps.map(({ type, name, label, value, helpText, addon, ...members }, place) => (
        <InputControl
          key={name}
          autoFocus={place === 0}
          name={name}
          inputType={type}
          label={label}
          defaultValue={value}
          helpText={helpText}
          addon={addon}
          inputProps={safeAttributes(members)}
        />
      ))}
      {/* Without one, Enter submits only forms of a single field. */}
      <button type="submit" hidden />
    </form>
  );
}
