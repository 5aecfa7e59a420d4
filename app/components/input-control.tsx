import {
  type ChangeEvent,
  type CompositionEvent,
  type CSSProperties,
  type HTMLAttributes,
  type HTMLInputTypeAttribute,
  type InputHTMLAttributes,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import { bindHotkeys, deleteScope, type Hotkeys } from "./hotkeys";

const AUTO_FOCUS_DELAY = 100;

type InputEvent = ChangeEvent<HTMLInputElement> | CompositionEvent<HTMLInputElement>;
type InputAttributes = InputHTMLAttributes<HTMLInputElement> & { ref?: Ref<HTMLInputElement> };

export interface InputControlHandle {
  readonly value: string;
  /** Sets the text of an uncontrolled field, without calling `onChange`. */
  setValue(text: string): void;
  focus(): void;
}

export interface InputControlProps
  extends Omit<HTMLAttributes<HTMLDivElement>, "onChange" | "defaultValue"> {
  name?: string | undefined;
  /** A space reserves room for a label. An empty text or false shows none. */
  label?: ReactNode;
  labelStyle?: CSSProperties;
  isLabelInline?: boolean;
  placeholder?: string | undefined;
  autoFocus?: boolean;
  inputType?: HTMLInputTypeAttribute;
  inputStyle?: CSSProperties;
  /** Further attributes and handlers of the input. They override the component's own. */
  inputProps?: InputAttributes | undefined;
  /** Makes the field controlled if it is set on the first render. */
  value?: string;
  defaultValue?: string | undefined;
  onChange?: ((text: string, event: InputEvent) => void) | undefined;
  disabled?: boolean;
  inputClassName?: string;
  helpText?: ReactNode;
  helpTextClassName?: string;
  /** Shown at the right end of the field. */
  addon?: ReactNode;
  /** Scope of this field's keyboard shortcuts. */
  hotkeyScope?: string;
  hotKeys?: Hotkeys;
  ref?: Ref<InputControlHandle>;
}

/** React copies typed text to the attribute "value", where the styles of a theme could find a password. */
function hideFromStyles(input: HTMLInputElement): void {
  input.removeAttribute("value");
  Object.defineProperty(input, "defaultValue", { value: "", writable: true, configurable: true });
}

const hasContent = (view: ReactNode): boolean =>
  view !== "" && view !== null && view !== undefined && view !== false;

export default function InputControl(props: InputControlProps) {
  const {
    name = "",
    label = " ",
    labelStyle,
    isLabelInline = false,
    placeholder = "",
    autoFocus = false,
    inputType = "text",
    inputStyle,
    inputProps,
    value,
    defaultValue,
    onChange,
    disabled = false,
    className,
    inputClassName = "-rounded",
    helpText,
    helpTextClassName = "help-text",
    addon,
    hotkeyScope,
    hotKeys,
    children,
    ref,
    ...rest
  } = props;
  const [{ isControlled, id, scope }] = useState(() => {
    const ownId = name || fuid();
    return {
      isControlled: value !== undefined,
      id: ownId,
      scope: hotkeyScope || (hotKeys ? ownId : ""),
    };
  });
  const input = useRef<HTMLInputElement>(null);
  const composing = useRef(false);

  useImperativeHandle(
    ref,
    () => ({
      get value() {
        return (isControlled ? value : input.current?.value) ?? "";
      },
      setValue(text) {
        if (isControlled) {
          throw new Error(
            'Cannot call set value method in a controlled form control, use property "value" to update value.',
          );
        }
        if (input.current && input.current.value !== text) input.current.value = text;
      },
      focus: () => input.current?.focus(),
    }),
    [isControlled, value],
  );

  useEffect(() => {
    if (!autoFocus) return;
    const before = document.activeElement;
    const timer = setTimeout(() => {
      const now = document.activeElement;
      // Who has already chosen another field would go on typing in this one.
      if (now === before || !now?.matches("input, textarea")) input.current?.focus();
    }, AUTO_FOCUS_DELAY);
    return () => clearTimeout(timer);
  }, [autoFocus]);

  useEffect(() => (hotKeys && scope ? bindHotkeys(scope, hotKeys) : undefined), [hotKeys, scope]);
  useEffect(() => (scope ? () => deleteScope(scope) : undefined), [scope]);

  const report = (event: InputEvent) => onChange?.(event.currentTarget.value, event);
  const compose = (event: CompositionEvent<HTMLInputElement>) => {
    composing.current = true;
    if (isControlled) report(event);
  };
  const isBlankLabel = label === " ";
  const hint = isBlankLabel || !hasContent(label) ? placeholder || undefined : undefined;
  return (
    <div {...rest} className={classes("control", className, { disabled })}>
      {hasContent(label) && (
        <label htmlFor={id} style={labelStyle} className={isBlankLabel ? "blank" : undefined}>
          {label}
        </label>
      )}
      <div className={isLabelInline ? "-inline-block" : undefined}>
        {/* Before the input, so that Tab goes from what was typed to the next field. */}
        {hasContent(addon) && <span className="addon">{addon}</span>}
        <input
          id={id}
          name={name || undefined}
          type={inputType}
          // Chromium creates a date field before it is in the page, and doesn't take its language later.
          lang={document.documentElement.lang}
          // Otherwise a year has six digits, and swallows those of the month.
          max={inputType === "date" ? "9999-12-31" : undefined}
          className={classes("input", inputClassName, { "-pr-10": hasContent(addon) })}
          style={inputStyle}
          placeholder={placeholder}
          aria-label={hint}
          aria-describedby={hasContent(helpText) ? `${id}-help` : undefined}
          disabled={disabled}
          spellCheck={false}
          data-hotkey-scope={scope}
          {...(isControlled ? { value } : { defaultValue })}
          onChange={(event) => {
            if (isControlled || !composing.current) report(event);
          }}
          onCompositionStart={compose}
          onCompositionUpdate={compose}
          onCompositionEnd={(event) => {
            composing.current = false;
            report(event);
          }}
          {...inputProps}
          ref={(element) => {
            input.current = element;
            if (element?.type === "password") hideFromStyles(element);
            const outer = inputProps?.ref;
            if (typeof outer === "function") outer(element);
            else if (outer) outer.current = element;
          }}
        />
      </div>
      {hasContent(helpText) && (
        <p id={`${id}-help`} className={helpTextClassName}>
          {helpText}
        </p>
      )}
      {children}
    </div>
  );
}
