import { useState } from "react";
import type { LayerCallback } from "@/components/display";
import { askInDialog } from "@/components/modal";
import SearchControl from "@/components/search-control";
import type { MemberSelectOptions } from "@/core/dialogs";
import DialogActionButtons from "@/views/common/dialog-action-buttons";
import MembersSelect from "@/views/common/members-select-dialog/members-select";
import useMemberSearch from "@/views/common/members-select-dialog/use-member-search";
import useLang from "@/views/common/use-lang";
import "./member-select-dialog.css";

export interface MemberSelectDialogProps extends MemberSelectOptions {
  /** Called with the selected member, or with null if the dialog was closed. */
  onFinish?: (id: number | null) => unknown;
}

const PAGE_SIZE = 20;

/** List of a chat's members for selecting one. */
export function MemberSelectDialog({
  chatGid = "",
  selection = null,
  excludes,
  selectTip,
  onFinish,
}: MemberSelectDialogProps) {
  const [lang] = useLang();
  const [chosen, setChosen] = useState(selection);
  const { text, listRef, controlProps, follow } = useMemberSearch(([first]) => {
    if (first === undefined) return false;
    setChosen(first);
    return true;
  });
  return (
    <>
      <strong className="app-member-select-tip">
        {selectTip || lang.string("chat.group.transferTips")}
      </strong>
      <SearchControl {...controlProps} placeholder={lang.string("common.search")} />
      <div ref={listRef} className="scrollbar-hover -flex-auto">
        <MembersSelect
          isSingle
          cgid={chatGid}
          {...(excludes && { excludes })}
          excludeSelf={false}
          recPerPage={PAGE_SIZE}
          selections={chosen === null ? [] : [chosen]}
          searchValue={text}
          onClickMember={setChosen}
          onMembersChange={follow}
        />
      </div>
      <DialogActionButtons
        className="-justify-end"
        onClickPrimary={chosen === null ? null : () => onFinish?.(chosen)}
        onClickCancel={() => onFinish?.(null)}
      />
    </>
  );
}

/** Lets the user select a member of a chat. Returns null if the dialog is closed. */
export const showMemberSelectDialog = async (
  options: MemberSelectOptions = {},
  callback?: LayerCallback | null,
): Promise<number | null> =>
  (await askInDialog<number | null>(
    (finish) => <MemberSelectDialog {...options} onFinish={finish} />,
    { className: "app-member-select-modal" },
    callback,
  )) ?? null;

export default { show: showMemberSelectDialog };
