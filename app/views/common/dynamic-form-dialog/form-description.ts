import type { FormField } from "@/components/dynamic-form";
import { isRecord } from "@/utils/is-record";

/** Description of a form in a message or an extension. */
export interface FormDescription {
  readonly title: string;
  readonly inputs: readonly FormField[];
  readonly submitLabel?: string;
}

/** Limit for untrusted forms, so that rendering one can't block the window. */
const MOST_FIELDS = 200;

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

const isPlain = (value: unknown): boolean => ["string", "number", "boolean"].includes(typeof value);

function readField(field: unknown): FormField | null {
  if (!isRecord(field) || !isText(field.name) || !isText(field.type)) return null;
  // Only keep plain values, because lists and objects can't be rendered as labels.
  const members = Object.entries(field).filter(([, value]) => isPlain(value));
  return { ...Object.fromEntries(members), name: field.name };
}

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

/** Parses an untrusted form description. Returns null if it is invalid. */
export function validateFormProps(text: string): FormDescription | null {
  const form = parse(text);
  if (!isRecord(form) || !isText(form.title) || !Array.isArray(form.inputs)) return null;
  const { title, submitLabel } = form;
  const inputs = form.inputs.slice(0, MOST_FIELDS + 1).map(readField);
  if (inputs.length === 0 || inputs.length > MOST_FIELDS) return null;
  const fields = inputs.filter((field) => field !== null);
  if (fields.length < inputs.length) return null;
  return { title, inputs: fields, ...(isText(submitLabel) && { submitLabel }) };
}
