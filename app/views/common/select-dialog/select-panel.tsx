import { type HTMLAttributes, type ReactNode, useRef, useState } from "react";
import GroupList from "@/components/group-list";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import SearchControl, { type SearchControlHandle } from "@/components/search-control";
import { classes } from "@/utils/html-helper";
import EmptyNote from "@/views/common/empty-note";
import SelectionMark from "@/views/common/members-select-dialog/selection-mark";
import { focusBeside, moveBetween } from "@/views/common/row-keys";
import ScrolledRows from "@/views/common/scrolled-rows";
import { handleSearchKey } from "@/views/common/search-keys";
import useLang from "@/views/common/use-lang";
import {
  isGroup,
  isGroupChosen,
  keyOf,
  type SelectEntry,
  type SelectGroup,
  toChoice,
  toggleEntry,
  toggleGroup,
} from "./choice";
import GroupHeading from "./group-heading";
import SelectRow from "./select-row";
import "./select-panel.css";

export interface SelectPanelProps extends HTMLAttributes<HTMLDivElement> {
  /** Returns the tree for a search text. Called at each render. */
  listBuilder: (search: string) => SelectGroup | null | undefined;
  /** Called with the selected entries, in the order of selection, after each change. */
  onSelectionsChange?: ((entries: readonly SelectEntry[]) => unknown) | undefined;
  searchPlaceholderText?: string | undefined;
  /** Initially selected entries. */
  selections?: Parameters<typeof toChoice>[0] | undefined;
  /** Rendered below both columns. */
  children?: ReactNode;
}

const NOTHING: readonly SelectEntry[] = [];

const moveBetweenRows = moveBetween("[data-row]");

/** Returns the first heading or entry, which is the only tab stop. */
function findFirst(group: SelectGroup): SelectEntry | SelectGroup | undefined {
  if (group.title) return group;
  const [first] = group.list ?? [];
  return first && isGroup(first) ? findFirst(first) : first;
}

/** Tree of entries with the selected ones next to it. */
function SelectPanel({
  listBuilder,
  onSelectionsChange,
  searchPlaceholderText,
  selections = NOTHING,
  className,
  children,
  ...rest
}: SelectPanelProps) {
  const [lang] = useLang();
  const [search, setSearch] = useState("");
  const [choice, setChoice] = useState(() => toChoice(selections));
  const searchRef = useRef<SearchControlHandle>(null);
  const listRef = useRef<HTMLDivElement>(null);
  const change = (next: typeof choice): void => {
    setChoice(next);
    onSelectionsChange?.([...next.values()]);
  };
  const root = listBuilder(search);
  const first = root && findFirst(root);
  const tabIndexOf = (entry: object) => (entry === first ? 0 : -1);

  const renderHeading = (group: SelectGroup, branch: GroupList<SelectEntry>) =>
    group.title ? (
      <GroupHeading
        title={String(group.title)}
        isOpen={branch.isExpand}
        isChosen={isGroupChosen(choice, group)}
        tabIndex={tabIndexOf(group)}
        onToggle={branch.handleHeadingClick}
        onChoose={() => change(toggleGroup(choice, group))}
      />
    ) : null;
  const renderEntry = (entry: SelectEntry) => {
    const isChosen = choice.has(keyOf(entry));
    return (
      <SelectRow
        key={keyOf(entry)}
        entry={entry}
        role="checkbox"
        aria-checked={isChosen}
        tabIndex={tabIndexOf(entry)}
        onClick={() => change(toggleEntry(choice, entry))}
      >
        <SelectionMark checked={isChosen} />
      </SelectRow>
    );
  };

  return (
    <div {...rest} className={classes("app-select-panel dock", className)}>
      <section className="column">
        <SearchControl
          ref={searchRef}
          autoFocus
          placeholder={searchPlaceholderText ?? lang.string("common.search")}
          onSearchChange={setSearch}
          inputProps={{ onKeyDown: (event) => handleSearchKey(event, searchRef, listRef) }}
        />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus */}
        <div ref={listRef} className="scrollbar-hover -flex-auto" onKeyDown={moveBetweenRows}>
          {root?.list?.length ? (
            <GroupList<SelectEntry>
              // The key resets the expanded state: groups are collapsed at first, but expanded in
              // search results.
              key={search === "" ? "all" : "found"}
              group={root}
              checkIsGroup={isGroup}
              headingCreator={renderHeading}
              itemCreator={renderEntry}
              defaultExpand={({ title }) => !title || search !== ""}
              hideEmptyGroup={false}
              showMoreText={lang.string("common.clickShowMoreFormat")}
            />
          ) : (
            <EmptyNote />
          )}
        </div>
      </section>
      <section className="column">
        <div className="app-select-panel-count">
          {`${lang.string("chat.invite.choosed")} (${choice.size})`}
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus */}
        <div className="list scrollbar-hover -flex-auto" onKeyDown={moveBetweenRows}>
          <ScrolledRows
            items={[...choice.values()]}
            itemRender={(entry) => (
              <SelectRow
                key={keyOf(entry)}
                entry={entry}
                tabIndex={entry === choice.values().next().value ? 0 : -1}
                onClick={({ currentTarget: row }) => {
                  if (!focusBeside(row)) searchRef.current?.inputControlRef?.focus();
                  change(toggleEntry(choice, entry));
                }}
              >
                <Icon name="sprite-selection-remove" aria-label={lang.string("common.delete")} />
              </SelectRow>
            )}
          />
        </div>
      </section>
      {children}
    </div>
  );
}

export default replaceable("views/common/SelectPanel", SelectPanel);
