import { useEffectEvent, useLayoutEffect, useMemo } from "react";
import { getCurrentUserID } from "@/core/profile";
import MemberListItem from "@/views/common/member-list-item";
import { moveBetween } from "@/views/common/row-keys";
import ScrolledRows from "@/views/common/scrolled-rows";
import OptionsEnd from "./options-end";
import SelectionMark from "./selection-mark";
import useOfferedMembers from "./use-offered-members";

export interface MembersSelectProps {
  selections: readonly number[];
  /** Allow one selection only. The cached members of the group are offered. */
  isSingle?: boolean;
  excludes?: readonly number[];
  excludeSelf?: boolean;
  onClickMember: (id: number) => void;
  recPerPage?: number;
  deptID?: number;
  cgid?: string;
  searchValue?: string;
  /** Called with the ids of the listed members. */
  onMembersChange?: (ids: readonly number[]) => void;
}

const NOBODY: readonly number[] = [];

const moveBetweenMembers = moveBetween(".item[tabindex]");

/** List of members for selection, loaded page by page. */
export default function MembersSelect({
  selections,
  isSingle = false,
  excludes = NOBODY,
  excludeSelf = true,
  onClickMember,
  recPerPage = 100,
  deptID = 0,
  cgid = "",
  searchValue = "",
  onMembersChange,
}: MembersSelectProps) {
  const me = excludeSelf ? getCurrentUserID() : undefined;
  const left = useMemo(() => [...new Set(me ? [...excludes, me] : excludes)], [excludes, me]);
  const question = {
    cgid,
    deptID,
    searchValue,
    excludes: left,
    recPerPage,
    isKnownEnough: isSingle,
  };
  const { ids, total, isLoading, loadMore } = useOfferedMembers(question);
  const tell = useEffectEvent((shown: readonly number[]) => onMembersChange?.(shown));
  // At once, because the next key can already select one of them.
  useLayoutEffect(() => tell(ids), [ids]);
  const chosen = new Set(selections);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus
    <div
      role={isSingle ? "radiogroup" : undefined}
      className="app-members-select list"
      onKeyDown={moveBetweenMembers}
    >
      <ScrolledRows
        key={`${cgid}/${deptID}/${searchValue}`}
        items={ids}
        itemRender={(id) => (
          <MemberListItem
            key={id}
            memberID={id}
            tabIndex={id === ids[0] ? 0 : -1}
            role={isSingle ? "radio" : "checkbox"}
            aria-checked={chosen.has(id)}
            onClick={() => onClickMember(id)}
          >
            <SelectionMark checked={chosen.has(id)} isRound={isSingle} />
          </MemberListItem>
        )}
      />
      <OptionsEnd isLoading={isLoading} isEmpty={total === 0} loadMore={loadMore} />
    </div>
  );
}
