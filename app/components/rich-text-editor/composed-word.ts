/**
 * A click and another window's focus end the composition of a word. Input methods that keep the cursor
 * before the word leave it there, and what is typed next would precede the word.
 */
import { Plugin, Selection } from "@tiptap/pm/state";

/** Moves the cursor behind the word. */
export function leaveComposedWord(): Plugin {
  let start = 0;
  /** Length of the word whose composition has just ended. 0 after the next key or click. */
  let length = 0;
  return new Plugin({
    view(view) {
      const leave = ({ target }: Event): void => {
        const { doc, selection, tr } = view.state;
        const end = Math.min(start + length, doc.content.size);
        const isBefore = length > 0 && selection.from === start;
        length = 0;
        if (!isBefore) return;
        // The word was the search for the member who is clicked.
        const isSearch = target instanceof Element && target.closest("body > .mention-popup");
        view.dispatch(
          isSearch ? tr.delete(start, end) : tr.setSelection(Selection.near(doc.resolve(end), -1)),
        );
      };
      const stop = new AbortController();
      for (const type of ["pointerdown", "focus"]) {
        window.addEventListener(type, leave, { capture: true, signal: stop.signal });
      }
      return { destroy: () => stop.abort() };
    },
    props: {
      handleDOMEvents: {
        compositionstart({ state }) {
          start = state.selection.from;
        },
        compositionend(_view, { data }) {
          length = data.length;
        },
        keyup() {
          length = 0;
        },
      },
    },
  });
}
