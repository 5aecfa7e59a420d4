/*
 * Offers the sources of a chat picker as a tree and reports the chosen one to the parent. The
 * departments are nested under the contacts entry; until they are loaded, that entry has no
 * children and a spinner is shown.
 */
import { useState } from "react";
import Spinner from "@/components/spinner";
import MenuTree, { type MenuEntry } from "@/views/common/members-select-dialog/menu-tree";
import useDeptsTree from "@/views/common/members-select-dialog/use-depts-tree";
import useLang from "@/views/common/use-lang";

/** Source of the offered chats. A number is the id of a department. */
export type ChatsFilter = "recents" | "groups" | "contacts" | number;

export interface ChatsPickerMenuProps {
  className?: string;
  onSelectMenuItem: (filter: ChatsFilter) => void;
}

/** Menu for choosing the user's chats, all colleagues or a department. */
export function ChatsPickerMenu({ className, onSelectMenuItem }: ChatsPickerMenuProps) {
  const [lang] = useLang();
  const depts = useDeptsTree();
  // Kept here only to mark the entry. The initial value isn't reported through `onSelectMenuItem`,
  // so a parent has to start with "recents" too.
  const [chosen, setChosen] = useState<ChatsFilter>("recents");
  const entries: readonly MenuEntry<ChatsFilter>[] = [
    { id: "recents", name: lang.string("chat.menu.recents") },
    { id: "groups", name: lang.string("chat.menu.groups") },
    { id: "contacts", name: lang.string("chat.menu.contacts"), children: depts ?? [] },
  ];
  const choose = (filter: ChatsFilter): void => {
    // Marks the entry first, then hands the same value to the parent; a department arrives as its
    // numeric id.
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
