import type { MouseEvent, ReactNode } from "react";
import { focusBeside, moveBetween } from "@/views/common/row-keys";
import ScrolledRows from "@/views/common/scrolled-rows";
import useLang from "@/views/common/use-lang";

/** What a row of the column needs of it. */
export interface ChosenRow {
  readonly tabIndex: number;
  readonly onClick: (event: MouseEvent<HTMLElement>) => void;
}

export interface ChosenColumnProps<ID> {
  chosen: readonly ID[];
  itemRender: (id: ID, row: ChosenRow) => ReactNode;
  onRemove: (id: ID) => void;
  /** Takes the keyboard when the last row goes. */
  focusField: () => void;
}

const moveBetweenRows = moveBetween(".item[tabindex]");

/** What has been chosen in a picker, at its right. A click takes it back. */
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
