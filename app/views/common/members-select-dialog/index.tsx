import { type KeyboardEvent, type Ref, useImperativeHandle, useRef, useState } from "react";
import Button from "@/components/button";
import Checkbox from "@/components/checkbox";
import type { LayerCallback } from "@/components/display";
import Icon from "@/components/icon";
import { isComposing } from "@/components/keys";
import { showModal } from "@/components/modal";
import SearchControl, { type SearchControlHandle } from "@/components/search-control";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import MemberListItem from "@/views/common/member-list-item";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import DeptsMenu from "./depts-menu";
import GroupsMenu from "./groups-menu";
import GrowingMembers from "./growing-members";
import { areAllChosen, type Choice, invertShown, toggleAll, toggleMember } from "./member-choice";
import MembersSelect from "./members-select";
import "./members-select-dialog.css";

export type MembersScope = "groups" | "depts";

export interface MembersSelectDialogHandle {
  /** Who is chosen now. */
  readonly selections: Choice;
}

export interface MembersSelectDialogProps {
  /** The chat whose members are offered first. */
  cgid?: string;
  scopes?: readonly MembersScope[];
  selectTip?: string | undefined;
  excludes?: readonly number[];
  selections?: readonly number[];
  ref?: Ref<MembersSelectDialogHandle>;
}

const SEARCH_DELAY = 500;
const SCOPES: readonly MembersScope[] = ["groups", "depts"];
const SCOPE_LABELS = {
  groups: "chat.create.filterByGroup",
  depts: "chat.create.filterByDept",
} as const;
const NOBODY: readonly number[] = [];

const moveBetweenMembers = moveBetween(".item[tabindex]");

/** Where to look at the left, who is there in the middle, who is chosen at the right. */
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
  const [search, setSearch] = useState("");
  const [shown, setShown] = useState<readonly number[] | null>(null);
  useImperativeHandle(ref, () => ({ selections: chosen }), [chosen]);

  const changeScope = (next: MembersScope): void => {
    setScope(next);
    if (next === "groups") setDeptID(0);
    else setChat("");
  };
  const toggle = (id: number): void => setChosen((before) => toggleMember(before, id));
  /** Enter was pressed here before there was anybody to take. */
  const awaiting = useRef<HTMLInputElement>(null);
  /** The text in the field has its person: who presses Enter twice doesn't want the next one as well. */
  const isAnswered = useRef(false);
  const takeFirst = (field: HTMLInputElement, found: readonly number[]): void => {
    const first = found.find((id) => !chosen.includes(id));
    if (first === undefined) return;
    toggle(first);
    field.select();
    isAnswered.current = true;
  };
  const searchRef = useRef<SearchControlHandle>(null);
  /**
   * Enter takes the first person found, and leaves the dialog open for the next. Escape takes back
   * the search first: with the dialog goes everybody who was chosen.
   */
  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { currentTarget: field, key } = event;
    const { value } = field;
    awaiting.current = null;
    if (isComposing(event)) return;
    if (key === "Escape" && value !== "") {
      event.preventDefault();
      searchRef.current?.handleOnClearBtnClick();
      setSearch("");
    }
    if (key !== "Enter") return;
    event.preventDefault();
    if (value === "" || isAnswered.current) return;
    if (value === search && shown?.length) takeFirst(field, shown);
    else awaiting.current = field;
    setSearch(value);
  };
  const follow = (found: readonly number[]): void => {
    setShown(found);
    if (!awaiting.current || found.length === 0) return;
    takeFirst(awaiting.current, found);
    awaiting.current = null;
  };
  const ask = (): void => {
    isAnswered.current = false;
  };
  /** The keyboard doesn't leave the dialog with a row that goes. */
  const focusBeside = (row: HTMLElement): void => {
    const next = row.nextElementSibling ?? row.previousElementSibling;
    if (next instanceof HTMLElement) next.focus();
    else searchRef.current?.inputControlRef?.focus();
  };
  const leaveField = (): void => {
    awaiting.current = null;
  };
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
        <SearchControl
          ref={searchRef}
          autoFocus
          placeholder={lang.string("common.search")}
          changeDelay={SEARCH_DELAY}
          onSearchChange={setSearch}
          inputProps={{ onKeyDown: pressKey, onBlur: leaveField, onInput: ask }}
        />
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
        <div className="scrollbar-hover -flex-auto">
          <MembersSelect
            cgid={chat}
            deptID={deptID}
            excludes={excludes}
            selections={chosen}
            searchValue={search}
            onClickMember={toggle}
            onMembersChange={follow}
          />
        </div>
      </section>
      <section className="column">
        <div className="app-members-select-tip">
          {`${lang.string("chat.invite.choosed")} (${chosen.length})`}
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus */}
        <div className="list scrollbar-hover -flex-auto" onKeyDown={moveBetweenMembers}>
          <GrowingMembers
            ids={chosen}
            itemRender={(id) => (
              <MemberListItem
                key={id}
                memberID={id}
                tabIndex={id === chosen[0] ? 0 : -1}
                onClick={({ currentTarget: row }) => {
                  focusBeside(row);
                  toggle(id);
                }}
              >
                <Icon name="close" aria-label={lang.string("common.delete")} />
              </MemberListItem>
            )}
          />
        </div>
      </section>
    </div>
  );
}

export interface SelectMembersOptions extends Omit<MembersSelectDialogProps, "ref"> {
  id?: string;
  /** Reject with "cancel", where nobody chosen is something else than a cancelled question. */
  rejectWhenCancel?: boolean;
}

/** Lets the user choose several people. Answers their ids in the order in which they were chosen. */
export function showMembersSelectDialog(
  { id = fuid(), rejectWhenCancel = false, ...options }: SelectMembersOptions = {},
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
        onSubmit: () => resolve(dialog.current?.selections ?? []),
        // Also when it is closed in another way.
        onHidden: cancel,
      },
      callback,
    );
  });
}

export default MembersSelectDialog;
