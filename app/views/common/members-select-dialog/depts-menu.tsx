import { useState } from "react";
import Spinner from "@/components/spinner";
import useLang from "@/views/common/use-lang";
import MenuTree from "./menu-tree";
import useDeptsTree from "./use-depts-tree";

export interface DeptsMenuProps {
  className?: string;
  onSelectMenuItem: (deptID: number) => void;
}

const EVERYBODY = 0;

/** Department menu of a picker. */
export default function DeptsMenu({ className, onSelectMenuItem }: DeptsMenuProps) {
  const [lang] = useLang();
  const depts = useDeptsTree();
  const [chosen, setChosen] = useState(EVERYBODY);
  const all = { id: EVERYBODY, name: lang.string("contacts.members.all") };
  const choose = (id: number): void => {
    setChosen(id);
    onSelectMenuItem(id);
  };
  return (
    <MenuTree
      className={className}
      entries={[all, ...(depts ?? [])]}
      chosen={chosen}
      onChoose={choose}
    >
      {!depts && <Spinner />}
    </MenuTree>
  );
}
