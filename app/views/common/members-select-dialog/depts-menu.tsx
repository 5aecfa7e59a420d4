import { type CSSProperties, type KeyboardEvent, useEffect, useState } from "react";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import Spinner from "@/components/spinner";
import { type Dept, deptsStore } from "@/core/members/depts-store";
import { classes } from "@/utils/html-helper";
import { moveBetween } from "@/views/common/row-keys";
import ScrolledRows from "@/views/common/scrolled-rows";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";

export interface DeptsMenuProps {
  className?: string;
  onSelectMenuItem: (deptID: number) => void;
}

interface Row {
  readonly dept: Dept;
  /** How many departments it lies in. */
  readonly depth: number;
}

const EVERYBODY = 0;

const moveBetweenDepts = moveBetween(".item[tabindex]");

/** The departments that show while some are closed. One list, so that only what is in view is drawn. */
const listRows = (depts: readonly Dept[], closed: ReadonlySet<number>, depth = 0): Row[] =>
  depts.flatMap((dept) => {
    const below = closed.has(dept.id) ? [] : listRows(dept.children ?? [], closed, depth + 1);
    return [{ dept, depth }, ...below];
  });

interface DeptRowProps extends Row {
  isChosen: boolean;
  isOpen: boolean;
  onChoose: (deptID: number) => void;
  onToggle: (deptID: number, isOpen: boolean) => void;
}

function DeptRow({ dept, depth, isChosen, isOpen, onChoose, onToggle }: DeptRowProps) {
  const { id, name, children = [] } = dept;
  const isParent = children.length > 0;
  const row = {
    tabIndex: isChosen || id === EVERYBODY ? 0 : -1,
    "aria-selected": isChosen,
    "aria-level": depth + 1,
    "aria-expanded": isParent ? isOpen : undefined,
    onClick: () => onChoose(id),
    onKeyDown({ key }: KeyboardEvent) {
      if (isParent && key === "ArrowLeft") onToggle(id, false);
      else if (isParent && key === "ArrowRight") onToggle(id, true);
    },
  };
  return (
    <a
      className={classes("item", { active: isChosen })}
      style={{ "--depth": depth } as CSSProperties}
      {...row}
      {...pressable(row, "treeitem")}
    >
      <Icon
        name={isOpen ? "chevron-down" : "chevron-right"}
        className={classes({ "is-leaf": !isParent })}
        onClick={(event) => {
          event.stopPropagation();
          onToggle(id, !isOpen);
        }}
      />
      <span className="title">{name}</span>
    </a>
  );
}

/** The company's departments, to choose one. */
export default function DeptsMenu({ className, onSelectMenuItem }: DeptsMenuProps) {
  const [lang] = useLang();
  const [depts, setDepts] = useState<readonly Dept[]>();
  const isLoading = depts === undefined;
  const [chosen, setChosen] = useState(EVERYBODY);
  const [closed, setClosed] = useState<ReadonlySet<number>>(new Set());
  useEffect(() => {
    if (!isLoading) return undefined;
    let isShown = true;
    deptsStore
      .fetchDeptsTree()
      .catch((error: unknown) => console.warn("The departments can't be loaded.", error))
      .then((tree) => isShown && setDepts(tree ?? []));
    return () => {
      isShown = false;
    };
  }, [isLoading]);
  useReconnect(depts?.length === 0, () => setDepts(undefined));
  const choose = (id: number): void => {
    setChosen(id);
    onSelectMenuItem(id);
  };
  const toggle = (id: number, isOpen: boolean): void => {
    const others = [...closed].filter((one) => one !== id);
    setClosed(new Set(isOpen ? others : [...others, id]));
  };
  const all: Dept = { id: EVERYBODY, name: lang.string("contacts.members.all") };
  return (
    <div
      role="tree"
      tabIndex={-1}
      className={classes("app-depts-menu list", className)}
      onKeyDown={moveBetweenDepts}
    >
      <ScrolledRows
        items={[{ dept: all, depth: 0 }, ...listRows(depts ?? [], closed)]}
        itemRender={(row) => (
          <DeptRow
            key={row.dept.id}
            {...row}
            isChosen={row.dept.id === chosen}
            isOpen={!closed.has(row.dept.id)}
            onChoose={choose}
            onToggle={toggle}
          />
        )}
      />
      {isLoading && <Spinner />}
    </div>
  );
}
