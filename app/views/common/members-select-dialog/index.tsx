import { type Ref, useImperativeHandle, useState } from "react";
import Button from "@/components/button";
import Checkbox from "@/components/checkbox";
import type { LayerCallback } from "@/components/display";
import Icon from "@/components/icon";
import { showModal } from "@/components/modal";
import SearchControl from "@/components/search-control";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import MemberListItem from "@/views/common/member-list-item";
import useLang from "@/views/common/use-lang";
import ConferenceMoreSettings, {
  type ConferenceSettings,
} from "@/views/conference-app/conference-more-settings";
import ChosenColumn from "./chosen-column";
import DeptsMenu from "./depts-menu";
import GroupsMenu from "./groups-menu";
import { areAllChosen, type Choice, invertShown, toggleAll, toggleMember } from "./member-choice";
import MembersSelect from "./members-select";
import useMemberSearch from "./use-member-search";
import "./members-select-dialog.css";

export type MembersScope = "groups" | "depts";

export interface MembersSelectDialogHandle {
  /** Ids of the currently selected members. */
  readonly selections: Choice;
}

export interface MembersSelectDialogProps {
  /** Gid of the chat that is selected at first. */
  cgid?: string;
  scopes?: readonly MembersScope[];
  selectTip?: string | undefined;
  excludes?: readonly number[];
  selections?: readonly number[];
  ref?: Ref<MembersSelectDialogHandle>;
}

const SCOPES: readonly MembersScope[] = ["groups", "depts"];
const SCOPE_LABELS = {
  groups: "chat.create.filterByGroup",
  depts: "chat.create.filterByDept",
} as const;
const NOBODY: readonly number[] = [];

/** Dialog with three columns: sources, offered members and selected members. */
export function MembersSelectDialog({
  cgid = "",
  scopes = SCOPES,
  selectTip,
  excludes = NOBODY,
  selections = NOBODY,
  ref,
}: MembersSelectDialogProps) {
  const [lang] = useLang();
  const [scope, setScope] = useState(scopes[0] ?? "depts");
  const [chosen, setChosen] = useState<Choice>(() => [...new Set(selections)]);
  const [deptID, setDeptID] = useState(0);
  const [chat, setChat] = useState(scope === "groups" ? cgid : "");
  useImperativeHandle(ref, () => ({ selections: chosen }), [chosen]);

  const changeScope = (next: MembersScope): void => {
    setScope(next);
    if (next === "groups") setDeptID(0);
    else setChat("");
  };
  const toggle = (id: number): void => setChosen((before) => toggleMember(before, id));
  const { text, shown, listRef, controlProps, focusField, follow } = useMemberSearch((found) => {
    const first = found.find((id) => !chosen.includes(id));
    if (first === undefined) return false;
    toggle(first);
    return true;
  });
  const isAllChosen = shown !== null && areAllChosen(chosen, shown);
  return (
    <div className="app-members-select-dialog">
      <section className="column">
        <div className="app-members-select-scopes">
          {scopes.map((name) =>
            scopes.length > 1 ? (
              <Button
                key={name}
                className={classes("small plain", { active: name === scope })}
                aria-pressed={name === scope}
                label={lang.string(SCOPE_LABELS[name])}
                onClick={() => changeScope(name)}
              />
            ) : (
              <span key={name}>{lang.string(SCOPE_LABELS[name])}</span>
            ),
          )}
        </div>
        {scope === "groups" ? (
          <GroupsMenu chosen={chat} onChoose={setChat} />
        ) : (
          <DeptsMenu className="scrollbar-hover -flex-auto" onSelectMenuItem={setDeptID} />
        )}
      </section>
      <section className="column">
        <div className="app-members-select-tip">
          {selectTip || lang.string("chat.create.groupsTip")}
        </div>
        <SearchControl {...controlProps} placeholder={lang.string("common.search")} />
        <div className="app-members-select-tools">
          <Checkbox
            checked={isAllChosen}
            label={lang.string("common.selectAll")}
            onChange={() => setChosen(toggleAll(chosen, shown ?? NOBODY))}
          />
          <Button
            className="small plain"
            label={lang.string("common.selectInverse")}
            onClick={() => setChosen(invertShown(chosen, shown ?? NOBODY))}
          />
        </div>
        <div ref={listRef} className="scrollbar-hover -flex-auto">
          <MembersSelect
            cgid={chat}
            deptID={deptID}
            excludes={excludes}
            selections={chosen}
            searchValue={text}
            onClickMember={toggle}
            onMembersChange={follow}
          />
        </div>
      </section>
      <ChosenColumn
        chosen={chosen}
        itemRender={(id, row) => (
          <MemberListItem key={id} memberID={id} {...row}>
            <Icon name="close" aria-label={lang.string("common.delete")} />
          </MemberListItem>
        )}
        onRemove={toggle}
        focusField={focusField}
      />
    </div>
  );
}

export interface SelectMembersOptions extends Omit<MembersSelectDialogProps, "ref"> {
  id?: string;
  /** Reject with "cancel" if the dialog is cancelled. By default, the result is an empty list. */
  rejectWhenCancel?: boolean;
  /** Shows additional meeting settings in the dialog and gives access to them. */
  settingsRef?: Ref<ConferenceSettings>;
}

/** Lets the user select several people. Returns their ids in the order of selection. */
export function showMembersSelectDialog(
  { id = fuid(), rejectWhenCancel = false, settingsRef, ...options }: SelectMembersOptions = {},
  callback?: LayerCallback | null,
): Promise<Choice> {
  const dialog: { current: MembersSelectDialogHandle | null } = { current: null };
  return new Promise((resolve, reject) => {
    const cancel = (): void => {
      if (rejectWhenCancel) reject(new Error("cancel"));
      else resolve([]);
    };
    showModal(
      {
        id,
        className: "app-members-select-modal",
        modal: true,
        closeButton: false,
        actions: true,
        content: <MembersSelectDialog {...options} ref={dialog} />,
        footer: settingsRef && <ConferenceMoreSettings ref={settingsRef} />,
        onSubmit: () => resolve(dialog.current?.selections ?? []),
        // Also called when the dialog is closed in another way. Has no effect after submitting.
        onHidden: cancel,
      },
      callback,
    );
  });
}

export default MembersSelectDialog;
