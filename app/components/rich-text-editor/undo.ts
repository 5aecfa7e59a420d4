/**
 * The browser applies "Undo" of a menu to the field that was typed in last, which can be another
 * chat's editor or a search box.
 */
import { redo, undo } from "@tiptap/pm/history";
import { Plugin } from "@tiptap/pm/state";

/** Applies it to the field with the focus. */
export const undoWhereFocused = (): Plugin =>
  new Plugin({
    view(view) {
      const handleHistory = (event: InputEvent): void => {
        const command = { historyUndo: undo, historyRedo: redo }[event.inputType];
        const hasFocus = view.hasFocus();
        if (!command || (!hasFocus && event.target !== view.dom)) return;
        event.preventDefault();
        event.stopPropagation();
        if (hasFocus) command(view.state, view.dispatch);
      };
      addEventListener("beforeinput", handleHistory, true);
      return { destroy: () => removeEventListener("beforeinput", handleHistory, true) };
    },
  });
