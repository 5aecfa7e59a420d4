import type { MouseEvent, ReactNode } from "react";
import { focusBeside, moveBetween } from "@/views/common/row-keys";
import ScrolledRows from "@/views/common/scrolled-rows";
import useLang from "@/views/common/use-lang";

/** Properties that the column sets on each row. */
export interface ChosenRow {
  readonly tabIndex: number;
  readonly onClick: (event: MouseEvent<HTMLElement>) => void;
}

export interface ChosenColumnProps<ID> {
  chosen: readonly ID[];
  itemRender: (id: ID, row: ChosenRow) => ReactNode;
  onRemove: (id: ID) => void;
  /** Called when the last row is removed, to focus the search field. */
  focusField: () => void;
}

const moveBetweenRows = moveBetween(".item[tabindex]");

/** Column with the selected entries of a picker. Clicking one removes it. */
export default function ChosenColumn<ID extends string | number>({
  chosen,
  itemRender,
  onRemove,
  focusField,
}: ChosenColumnProps<ID>) {
  const [lang] = useLang();
  const drawRow = (id: ID): ReactNode =>
    itemRender(id, {
      tabIndex: id === chosen[0] ? 0 : -1,
      onClick({ currentTarget: row }) {
        if (!focusBeside(row)) focusField();
        onRemove(id);
      },
    });
  return (
    <section className="column">
      <div className="app-members-select-tip">
        {`${lang.string("chat.invite.choosed")} (${chosen.length})`}
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus */}
      <div className="list scrollbar-hover -flex-auto" onKeyDown={moveBetweenRows}>
        <ScrolledRows items={chosen} itemRender={drawRow} />
      </div>
    </section>
  );
}
