/*
 * Turns a source and a search text into a list of selectable chats. `ChatsOptionList` builds the
 * question, `findList` picks the component whose hook answers it, and `Options` renders the
 * resulting gids with their selection marks. The selection belongs to the parent: clicks are only
 * reported, and the listed gids are passed up whenever they change.
 */
import { useEffectEvent, useLayoutEffect } from "react";
import type { ChatsFilter } from "@/views/chats/chats-menu";
import OptionsEnd from "@/views/common/members-select-dialog/options-end";
import SelectionMark from "@/views/common/members-select-dialog/selection-mark";
import { moveBetween } from "@/views/common/row-keys";
import ChatOption from "./chat-option";
import {
  type ChatsQuestion,
  type OfferedChats,
  useColleagues,
  useFoundChats,
  useOwnChats,
} from "./use-offered-chats";

interface ChoiceProps {
  /** Gids of the selected chats. */
  selections?: readonly string[];
  onClickChat: (gid: string) => void;
  /** Called with the gids of the listed chats. */
  onOptionsChange?: (gids: readonly string[]) => void;
}

export interface ChatsOptionListProps extends ChoiceProps {
  excludes?: readonly string[];
  recPerPage?: number;
  type?: ChatsFilter;
  searchValue?: string;
}

/**
 * One shared array, since the hooks compare `excludes` by identity. A new default array per render
 * would start the search again each time the parent renders.
 */
const NONE: readonly string[] = [];

const moveBetweenChats = moveBetween(".item[tabindex]");

function Options({
  offered: { gids, isLoading, loadMore },
  selections = NONE,
  onClickChat,
  onOptionsChange,
}: ChoiceProps & { offered: OfferedChats }) {
  // The hooks can return a new array with the same gids, so the effect below depends on the joined
  // text instead. The parent is told only if the contents or their order differ.
  const names = gids.join();
  const tell = useEffectEvent(() => onOptionsChange?.(gids));
  // At once, because the next key can already select one of them.
  useLayoutEffect(() => tell(), [names]);
  const chosen = new Set(selections);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus
    <div className="app-chats-option-list list" onKeyDown={moveBetweenChats}>
      {gids.map((gid, place) => (
        <ChatOption
          key={gid}
          gid={gid}
          tabIndex={place === 0 ? 0 : -1}
          role="checkbox"
          aria-checked={chosen.has(gid)}
          onClick={() => onClickChat(gid)}
        >
          <SelectionMark checked={chosen.has(gid)} />
        </ChatOption>
      ))}
      <OptionsEnd isLoading={isLoading} isEmpty={gids.length === 0} loadMore={loadMore} />
    </div>
  );
}

type ListProps = ChoiceProps & { question: ChatsQuestion };

/**
 * A component for each hook, because hooks can't be called conditionally.
 */
const OwnChats = ({ question, ...rest }: ListProps) => (
  <Options {...rest} offered={useOwnChats(question)} />
);
const Colleagues = ({ question, ...rest }: ListProps) => (
  <Options {...rest} offered={useColleagues(question)} />
);
const FoundChats = ({ question, ...rest }: ListProps) => (
  <Options {...rest} offered={useFoundChats(question)} />
);

/**
 * A search in the groups stays with `OwnChats`, whose hook searches them itself. Departments and
 * contacts go to `Colleagues` with or without a text; only "recents" switches to the mixed search.
 */
function findList({ type, searchValue }: ChatsQuestion): typeof OwnChats {
  if (type === "groups") return OwnChats;
  if (type !== "recents") return Colleagues;
  return searchValue ? FoundChats : OwnChats;
}

/** List of chats to choose from. Chats in which the user can't write are left out. */
export default function ChatsOptionList({
  excludes = NONE,
  recPerPage = 20,
  type = "recents",
  searchValue = "",
  ...choice
}: ChatsOptionListProps) {
  // Trimmed first, so "ann" and "ann " share a key and typing a space doesn't restart the list.
  const question = { type, searchValue: searchValue.trim(), excludes, recPerPage };
  const List = findList(question);
  // A changed source or text mounts a new list, which resets the number of shown pages and drops
  // the previous results.
  return <List key={`${type} ${question.searchValue}`} question={question} {...choice} />;
}
