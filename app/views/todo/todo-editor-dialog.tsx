import type { LayerCallback } from "@/components/display";
import Modal from "@/components/modal";
import { lang } from "@/core/lang";
import type { Todo } from "@/core/todo";
import TodoEditor from "./todo-editor";

const ID = "app-todo-editor-dialog";

/** Lets the user create a to-do or edit an existing one. */
export const showTodoEditDialog = (
  todo?: Todo | null,
  callback?: LayerCallback | null,
): ReturnType<typeof Modal.show> =>
  Modal.show(
    {
      id: ID,
      title: lang.string(todo?.id ? "todo.edit" : "todo.create"),
      style: { width: 600 },
      actions: false,
      content: <TodoEditor defaultTodo={todo ?? null} onRequestClose={() => Modal.hide(ID)} />,
    },
    callback,
  );

export default showTodoEditDialog;
