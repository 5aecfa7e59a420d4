import { useState } from "react";
import Spinner from "@/components/spinner";
import MenuTree, { type MenuEntry } from "@/views/common/members-select-dialog/menu-tree";
import useDeptsTree from "@/views/common/members-select-dialog/use-depts-tree";
import useLang from "@/views/common/use-lang";

/** Where to look for a chat; a number stands for the people of a department. */
export type ChatsFilter = "recents" | "groups" | "contacts" | number;

export interface ChatsPickerMenuProps {
  className?: string;
  onSelectMenuItem: (filter: ChatsFilter) => void;
}

/** The user's chats, and the company with its departments below it, to choose one. */
export function ChatsPickerMenu({ className, onSelectMenuItem }: ChatsPickerMenuProps) {
  const [lang] = useLang();
  const depts = useDeptsTree();
  const [chosen, setChosen] = useState<ChatsFilter>("recents");
  const entries: readonly MenuEntry<ChatsFilter>[] = [
    { id: "recents", name: lang.string("chat.menu.recents") },
    { id: "groups", name: lang.string("chat.menu.groups") },
    { id: "contacts", name: lang.string("chat.menu.contacts"), children: depts ?? [] },
  ];
  const choose = (filter: ChatsFilter): void => {
    setChosen(filter);
    onSelectMenuItem(filter);
  };
  return (
    <MenuTree className={className} entries={entries} chosen={chosen} onChoose={choose}>
      {!depts && <Spinner />}
    </MenuTree>
  );
}

export default ChatsPickerMenu;
