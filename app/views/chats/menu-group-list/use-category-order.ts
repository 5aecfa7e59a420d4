import { type DragEvent, type HTMLAttributes, type KeyboardEvent, useState } from "react";
import type { ChatCategory } from "@/core/im/im-chats";
import { getAllUserConfig } from "@/core/profile";
import { scrollIntoView } from "@/utils/html-helper";
import { isAbove, moveCategory, toCategorySettings } from "./category-order";

interface Drag {
  readonly dragged: ChatCategory;
  readonly target?: ChatCategory;
}

export interface CategoryOrder {
  readonly isDragging: boolean;
  moveByKey(event: KeyboardEvent<HTMLElement>, category: ChatCategory): void;
  /** Returns the class that shows where the dragged category would be inserted. */
  dropMark(category: ChatCategory): string;
  /** Returns the properties of a category's heading. */
  dragProps(category: ChatCategory): HTMLAttributes<HTMLElement>;
}

const NEIGHBOURS: Readonly<Record<string, number>> = { ArrowUp: -1, ArrowDown: 1 };

/** Stops the event, because the page would offer to send files. */
const own = (act: (event: DragEvent) => void) => (event: DragEvent) => {
  event.stopPropagation();
  act(event);
};

/** Lets the user move categories by dragging their headings, or with Alt and the arrow keys. */
export default function useCategoryOrder(
  categories: readonly ChatCategory[],
  onMove: () => void,
): CategoryOrder {
  const [drag, setDrag] = useState<Drag | null>(null);

  const move = (moved: ChatCategory, target: ChatCategory): void => {
    const ordered = moveCategory(categories, moved.id, target.id);
    const settings = getAllUserConfig();
    if (ordered === categories || !settings) return;
    settings.groupsCategories = toCategorySettings(ordered);
    onMove();
  };

  return {
    isDragging: drag !== null,
    moveByKey(event, category) {
      const step = event.altKey ? NEIGHBOURS[event.key] : undefined;
      if (!step) return;
      event.preventDefault();
      const target = categories[categories.indexOf(category) + step];
      if (!target) return;
      const { currentTarget } = event;
      move(category, target);
      // Scroll after rendering, because the category may have moved past a long one.
      requestAnimationFrame(() => scrollIntoView(currentTarget));
    },
    dropMark({ id }) {
      if (!drag || drag.target?.id !== id || drag.dragged.id === id) return "";
      return `is-dragging ${isAbove(categories, id, drag.dragged.id) ? "drop-top" : "drop-bottom"}`;
    },
    dragProps: (category) => ({
      draggable: true,
      onDragStart: own(() => {
        // The browser cancels a drag if its element changes during `dragstart`.
        setTimeout(() => setDrag({ dragged: category }));
      }),
      // Only accepts categories. Files that are dragged over a heading are handled by the page.
      ...(drag && {
        onDragOver: own((event) => {
          event.preventDefault();
          if (drag.target !== category) setDrag({ ...drag, target: category });
        }),
        onDrop: own(() => {
          if (drag.target) move(drag.dragged, drag.target);
        }),
        onDragEnd: own(() => setDrag(null)),
      }),
    }),
  };
}
