/*
 * Lets the user collect chats from several sources in a dialog and resolves to their gids. The
 * menu sets the filter, the search field sets the text, and both feed the list in the middle
 * column. Clicking a listed chat and removing a selected one go through the same `toggle`, so
 * `chosen` is the only record of the selection and survives a change of source.
 * `showChatsSelectDialog` wraps this in a modal and turns its end into a promise.
 */
import { type ReactNode, useState } from "react";
import type { LayerCallback } from "@/components/display";
import Icon from "@/components/icon";
import { askInDialog } from "@/components/modal";
import SearchControl from "@/components/search-control";
import { type ChatsFilter, ChatsPickerMenu } from "@/views/chats/chats-menu";
import ChatsOptionList from "@/views/chats/chats-option-list";
import ChatOption from "@/views/chats/chats-option-list/chat-option";
import DialogActionButtons from "@/views/common/dialog-action-buttons";
import ChosenColumn from "@/views/common/members-select-dialog/chosen-column";
import { toggleMember } from "@/views/common/members-select-dialog/member-choice";
import useMemberSearch from "@/views/common/members-select-dialog/use-member-search";
import useLang from "@/views/common/use-lang";
import "@/views/common/members-select-dialog/members-select-dialog.css";
import "./chats-select-dialog.css";

type Gids = readonly string[];

export interface ChatsSelectOptions {
  /** Gids of the initially selected chats. */
  readonly selections?: Gids;
  /** Gids of chats that aren't offered. */
  readonly excludes?: Gids;
  /**
   * An empty text counts as missing, and the general tip is shown instead.
   */
  readonly selectTip?: string | undefined;
}

export interface ChatsSelectDialogProps extends ChatsSelectOptions {
  /**
   * Called with the selected gids in the order of selection, or with an empty list if the user
   * cancels.
   */
  onFinish: (gids: Gids) => void;
  /** Shown above the columns. */
  header?: ReactNode;
}

/**
 * Serves as the default and as the answer for a cancelled dialog. Confirming needs at least one
 * selected chat, so an empty result from the dialog means that the user didn't confirm.
 */
const NONE: Gids = [];

/** Dialog with three columns: sources, offered chats and selected chats. */
export function ChatsSelectDialog({
  selections = NONE,
  excludes = NONE,
  selectTip,
  onFinish,
  header,
}: ChatsSelectDialogProps) {
  const [lang] = useLang();
  // Removes duplicates but keeps the order: "a", "b", "a" becomes "a", "b". The gids are used as
  // row keys in the last column, where they must be unique.
  const [chosen, setChosen] = useState<Gids>(() => [...new Set(selections)]);
  // Must equal the initial entry of `ChatsPickerMenu`, which marks its own choice and doesn't
  // report it on mounting.
  const [filter, setFilter] = useState<ChatsFilter>("recents");
  // Works on the latest selection, so two quick toggles before a render don't overwrite each
  // other.
  const toggle = (gid: string): void => setChosen((last) => toggleMember(last, gid));
  // Selects the first found chat that isn't selected yet and returns whether there was one. With
  // "a" and "b" found and "a" selected, "b" is added. Taking simply the first would remove "a"
  // again, because `toggle` works both ways.
  const { text, listRef, controlProps, focusField, follow } = useMemberSearch<string>((found) => {
    const first = found.find((gid) => !chosen.includes(gid));
    if (first === undefined) return false;
    toggle(first);
    return true;
  });
  // A department is given by its number and shares the search placeholder of the contacts.
  const kind = typeof filter === "number" ? "contacts" : filter;
  return (
    <>
      {header}
      <div className="app-members-select-dialog">
        <section className="column">
          <div className="app-members-select-tip">{lang.string("common.filter")}</div>
          <ChatsPickerMenu className="scrollbar-hover -flex-auto" onSelectMenuItem={setFilter} />
        </section>
        <section className="column">
          <div className="app-members-select-tip">
            {selectTip || lang.string("chat.create.groupsTip")}
          </div>
          <SearchControl {...controlProps} placeholder={lang.string(`chats.search.${kind}`)} />
          <div ref={listRef} className="scrollbar-hover -flex-auto">
            <ChatsOptionList
              type={filter}
              searchValue={text}
              excludes={excludes}
              selections={chosen}
              onClickChat={toggle}
              onOptionsChange={follow}
            />
          </div>
        </section>
        <ChosenColumn
          chosen={chosen}
          itemRender={(gid, row) => (
            <ChatOption key={gid} gid={gid} {...row}>
              <Icon name="sprite-selection-remove" aria-label={lang.string("common.delete")} />
            </ChatOption>
          )}
          onRemove={toggle}
          focusField={focusField}
        />
      </div>
      <DialogActionButtons
        className="-justify-end"
        onClickPrimary={chosen.length > 0 ? () => onFinish(chosen) : null}
        onClickCancel={() => onFinish(NONE)}
      />
    </>
  );
}

/**
 * Lets the user select chats. Returns their gids, or an empty list if the dialog is cancelled or
 * closed.
 */
export const showChatsSelectDialog = async (
  options: ChatsSelectOptions = {},
  onShown?: LayerCallback | null,
): Promise<Gids> =>
  (await askInDialog<Gids>(
    (finish) => <ChatsSelectDialog {...options} onFinish={finish} />,
    { className: "app-members-select-modal app-chats-select-modal" },
    onShown,
  )) ?? NONE;

/**
 * Offers the same function as `show`, for callers that import the dialog as an object.
 */
export default { show: showChatsSelectDialog };
