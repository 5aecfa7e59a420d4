import { type CSSProperties, type KeyboardEvent, type ReactNode, useState } from "react";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import { classes } from "@/utils/html-helper";
import { moveBetween } from "@/views/common/row-keys";
import ScrolledRows from "@/views/common/scrolled-rows";
import "./menu-tree.css";

/** Department or another entry of the tree. */
export interface MenuEntry<ID> {
  readonly id: ID;
  readonly name?: string;
  readonly children?: readonly MenuEntry<ID>[];
}

export interface MenuTreeProps<ID> {
  className?: string | undefined;
  entries: readonly MenuEntry<ID>[];
  chosen: ID;
  onChoose: (id: ID) => void;
  /** Rendered below the entries. */
  children?: ReactNode;
}

interface Row<ID> {
  readonly entry: MenuEntry<ID>;
  /** Nesting level. */
  readonly depth: number;
}

const moveBetweenRows = moveBetween(".item[tabindex]");

/** Returns the visible entries as a flat list, so that only those in view have to be rendered. */
const listRows = <ID,>(
  entries: readonly MenuEntry<ID>[],
  closed: ReadonlySet<ID>,
  depth = 0,
): Row<ID>[] =>
  entries.flatMap((entry) => {
    const below = closed.has(entry.id) ? [] : listRows(entry.children ?? [], closed, depth + 1);
    return [{ entry, depth }, ...below];
  });

/** Tree with one selected entry. All branches are expanded at first. */
export default function MenuTree<ID extends string | number>({
  className,
  entries,
  chosen,
  onChoose,
  children,
}: MenuTreeProps<ID>) {
  const [closed, setClosed] = useState<ReadonlySet<ID>>(new Set());
  const toggle = (id: ID, isOpen: boolean): void => {
    const changed = new Set(closed).add(id);
    if (isOpen) changed.delete(id);
    setClosed(changed);
  };
  const drawRow = ({ entry, depth }: Row<ID>): ReactNode => {
    const { id, name, children: below = [] } = entry;
    const isOpen = !closed.has(id);
    const isParent = below.length > 0;
    const row = {
      tabIndex: id === chosen || entry === entries[0] ? 0 : -1,
      "aria-selected": id === chosen,
      "aria-level": depth + 1,
      "aria-expanded": isParent ? isOpen : undefined,
      onClick: () => onChoose(id),
      onKeyDown({ key }: KeyboardEvent) {
        if (isParent && key === "ArrowLeft") toggle(id, false);
        else if (isParent && key === "ArrowRight") toggle(id, true);
      },
    };
    return (
      <a
        key={id}
        className={classes("item", { active: id === chosen })}
        style={{ "--depth": depth } as CSSProperties}
        {...row}
        {...pressable(row, "treeitem")}
      >
        <Icon
          name={isOpen ? "chevron-down" : "chevron-right"}
          className={classes({ "is-leaf": !isParent })}
          onClick={(event) => {
            event.stopPropagation();
            toggle(id, !isOpen);
          }}
        />
        <span className="title">{name}</span>
      </a>
    );
  };
  return (
    <div
      role="tree"
      tabIndex={-1}
      className={classes("app-depts-menu list", className)}
      onKeyDown={moveBetweenRows}
    >
      <ScrolledRows items={listRows(entries, closed)} itemRender={drawRow} />
      {children}
    </div>
  );
}
