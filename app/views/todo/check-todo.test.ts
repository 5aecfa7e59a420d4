import { expect, test } from "vitest";
import type { Todo } from "@/core/todo";
import { checkTodo } from "./check-todo";

const whole: Todo = { name: "Call back", date: "2026-03-01" };

test.each<[string, Todo, string | undefined]>([
  ["nothing is missing", whole, undefined],
  ["no name, and no date either", {}, "name"],
  ["no date", { name: "Call back" }, "date"],
  ["no end", { ...whole, begin: "09:00" }, "end"],
  ["no begin", { ...whole, begin: "", end: "09:00" }, "begin"],
  ["the end comes first", { ...whole, begin: "10:00", end: "09:30" }, "end"],
  ["a moment", { ...whole, begin: "10:00", end: "10:00" }, undefined],
])("validation of a to-do: %s", (_, todo, field) => {
  expect(checkTodo(todo)?.field).toBe(field);
});
