/** Validates a to-do before it is saved. */
import { lang } from "@/core/lang";
import type { Todo } from "@/core/todo";

export type TodoField = "name" | "date" | "begin" | "end";

export interface TodoError {
  readonly field: TodoField;
  readonly text: string;
}

const minutesOf = (time: string): number => {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return hours * 60 + minutes;
};

/**
 * Returns the first error.
 *
 * @param isIncomplete whether a time was only typed in part
 */
export function checkTodo(
  { name, date, begin, end }: Todo,
  isIncomplete = false,
): TodoError | undefined {
  const required = (field: "name" | "date"): TodoError => {
    const label = lang.string(`todo.label.${field}`);
    return { field, text: lang.format("common.requiredField.format", label) };
  };
  if (!name) return required("name");
  if (!date) return required("date");
  if (!begin !== !end || isIncomplete) {
    return { field: begin ? "end" : "begin", text: lang.string("todo.beginAndEndBothRequired") };
  }
  if (begin && end && minutesOf(end) < minutesOf(begin)) {
    return { field: "end", text: lang.string("todo.beginMustBeforeEnd") };
  }
  return undefined;
}
