import { type KeyboardEvent, useEffect, useState } from "react";
import Icon from "@/components/icon";
import { pressable } from "@/components/pressable";
import Spinner from "@/components/spinner";
import { type Dept, deptsStore } from "@/core/members/depts-store";
import { classes } from "@/utils/html-helper";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";

export interface DeptsMenuProps {
  className?: string;
  onSelectMenuItem: (deptID: number) => void;
}

interface DeptRowProps {
  dept: Dept;
  chosen: number;
  onChoose: (deptID: number) => void;
}

const EVERYBODY = 0;

const moveBetweenDepts = moveBetween(".item[tabindex]");

function DeptRow({ dept, chosen, onChoose }: DeptRowProps) {
  const [isOpen, setIsOpen] = useState(true);
  const { id, name, children = [] } = dept;
  const isParent = children.length > 0;
  const row = {
    tabIndex: id === chosen || id === EVERYBODY ? 0 : -1,
    "aria-selected": id === chosen,
    "aria-expanded": isParent ? isOpen : undefined,
    onClick: () => onChoose(id),
    onKeyDown({ key }: KeyboardEvent) {
      if (key === "ArrowLeft") setIsOpen(false);
      else if (key === "ArrowRight") setIsOpen(true);
    },
  };
  return (
    <>
      <a
        className={classes("item", { active: id === chosen })}
        {...row}
        {...pressable(row, "treeitem")}
      >
        <Icon
          name={isOpen ? "chevron-down" : "chevron-right"}
          className={classes({ "is-leaf": !isParent })}
          onClick={(event) => {
            event.stopPropagation();
            setIsOpen(!isOpen);
          }}
        />
        <span className="title">{name}</span>
      </a>
      {isOpen && isParent && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
        <div role="group" className="app-depts-menu-branch list">
          {children.map((child) => (
            <DeptRow key={child.id} dept={child} chosen={chosen} onChoose={onChoose} />
          ))}
        </div>
      )}
    </>
  );
}

/** The company's departments, to choose one. */
export default function DeptsMenu({ className, onSelectMenuItem }: DeptsMenuProps) {
  const [lang] = useLang();
  const [depts, setDepts] = useState<readonly Dept[]>();
  const isLoading = depts === undefined;
  const [chosen, setChosen] = useState(EVERYBODY);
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
  const all: Dept = { id: EVERYBODY, name: lang.string("contacts.members.all") };
  return (
    <div
      role="tree"
      tabIndex={-1}
      className={classes("app-depts-menu list", className)}
      onKeyDown={moveBetweenDepts}
    >
      <DeptRow dept={all} chosen={chosen} onChoose={choose} />
      {depts ? (
        depts.map((dept) => <DeptRow key={dept.id} dept={dept} chosen={chosen} onChoose={choose} />)
      ) : (
        <Spinner />
      )}
    </div>
  );
}
