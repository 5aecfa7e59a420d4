import { useId, useRef, useState } from "react";
import Button from "@/components/button";
import InputControl from "@/components/input-control";
import { showToast } from "@/components/messager";
import { showAlert } from "@/components/modal";
import SelectBox from "@/components/select-box";
import { useLang } from "@/core/lang/lang-context";
import { createTodo, type Todo } from "@/core/todo";
import platform from "@/platform";
import { formatDate } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import { checkTodo, type TodoError, type TodoField } from "./check-todo";
import "./todo-editor.css";

export interface TodoEditorProps {
  /** By default, a new to-do for today is created. */
  readonly defaultTodo?: Todo | null;
  readonly onRequestClose?: () => unknown;
}

const PRIORITIES = ["1", "2", "3", "4"];

const isSaved = (answer: unknown): boolean =>
  typeof answer === "object" && answer !== null && Boolean(Reflect.get(answer, "id"));

export default function TodoEditor({ defaultTodo, onRequestClose }: TodoEditorProps) {
  const [lang] = useLang();
  const id = useId();
  const editor = useRef<HTMLDivElement>(null);
  const [todo, setTodo] = useState<Todo>(() => ({
    ...defaultTodo,
    date: defaultTodo?.date || formatDate(null, "yyyy-MM-dd"),
  }));
  const [error, setError] = useState<Partial<TodoError>>({});
  const [isSaving, setSaving] = useState(false);

  const change = (field: keyof Todo) => (value: string) => {
    setTodo((before) => ({ ...before, [field]: value }));
    setError(({ field: wrong }) => (wrong && wrong !== field ? { field: wrong } : {}));
  };

  const save = async (): Promise<void> => {
    // A time without its minutes, or without "AM" or "PM", has an empty value.
    const isIncomplete = Boolean(editor.current?.querySelector("input:invalid"));
    const problem = checkTodo(todo, isIncomplete);
    setError(problem ?? {});
    if (problem || isSaving) return;
    setSaving(true);
    try {
      if (isSaved(await createTodo(todo))) {
        showToast(lang.string("todo.createSuccess"), { type: "success", autoHide: true });
        onRequestClose?.();
        return;
      }
      setError({ text: lang.error("COMMON_ERROR") });
    } catch (reason) {
      showAlert(lang.error(reason));
    }
    setSaving(false);
  };

  const field = (name: TodoField, type: string) => (
    <InputControl
      className={classes({ "has-error": error.field === name })}
      label={lang.string(`todo.label.${name}`)}
      placeholder={type === "text" ? lang.string("common.required") : undefined}
      inputType={type}
      autoFocus={name === "name"}
      value={todo[name] ?? ""}
      disabled={isSaving}
      inputProps={{ "aria-invalid": error.field === name }}
      onChange={change(name)}
    />
  );

  const buttons = [
    <Button
      key="confirm"
      className="primary -rounded"
      label={lang.string("common.confirm")}
      disabled={isSaving}
      onClick={save}
    />,
    <Button
      key="cancel"
      className="gray x-outline -rounded"
      label={lang.string("common.cancel")}
      onClick={() => onRequestClose?.()}
    />,
  ];

  return (
    <div className="app-todo-editor" aria-busy={isSaving} ref={editor}>
      {error.text && (
        <div className="alert danger -rounded" role="alert">
          {error.text}
        </div>
      )}
      {field("name", "text")}
      <div className="control">
        <label htmlFor={`${id}-desc`}>{lang.string("todo.label.desc")}</label>
        <textarea
          id={`${id}-desc`}
          className="input -rounded"
          rows={10}
          placeholder={`${lang.string("todo.label.desc")} (${lang.string("todo.input.desc.hint")})`}
          value={todo.desc ?? ""}
          disabled={isSaving}
          onChange={(event) => change("desc")(event.currentTarget.value)}
        />
      </div>
      <div className="app-todo-editor-row">
        <div className="control">
          <label htmlFor={`${id}-pri`}>{lang.string("todo.label.pri")}</label>
          <SelectBox
            value={todo.pri ?? ""}
            options={[{ value: "", label: "" }, ...PRIORITIES]}
            selectProps={{ id: `${id}-pri`, disabled: isSaving }}
            onChange={change("pri")}
          />
        </div>
        {field("date", "date")}
        {field("begin", "time")}
        {field("end", "time")}
      </div>
      <div className="toolbar">{platform.env.isOSX ? buttons.reverse() : buttons}</div>
    </div>
  );
}
