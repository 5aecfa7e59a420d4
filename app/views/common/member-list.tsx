import { type HTMLAttributes, type MouseEvent, type ReactNode, useState } from "react";
import ListItem from "@/components/list-item";
import replaceable from "@/components/replaceable";
import config from "@/config";
import { membersStore } from "@/core/members/members-store";
import { isCurrentUser } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import MemberListItem, { type MemberListItemProps } from "./member-list-item";
import SelectionMark from "./members-select-dialog/selection-mark";
import { moveBetween } from "./row-keys";

type ItemEvent = (member: Member, event: MouseEvent<HTMLElement>) => unknown;
type ItemProps = Partial<MemberListItemProps>;

export interface MemberListProps extends HTMLAttributes<HTMLDivElement> {
  members: readonly Member[];
  chosen?: ReadonlySet<number>;
  /** Members can be selected, except the user. */
  selection?: boolean;
  startPageSize?: number;
  morePageSize?: number;
  /** Initial page. 0 shows all members. */
  defaultPage?: number;
  onItemClick?: ItemEvent | undefined;
  onItemContextMenu?: ItemEvent | undefined;
  itemRender?: (member: Member, mark: ReactNode) => ReactNode;
  listItemProps?: ItemProps | ((member: Member) => ItemProps);
  contentRender?: (member: Member) => ReactNode;
  avatarClassName?: string;
  heading?: ReactNode;
}

const START_PAGE_SIZE = Number(config.ui["page.start.size"]) || 20;
const MORE_PAGE_SIZE = Number(config.ui["page.more.size"]) || 20;
const NOBODY: ReadonlySet<number> = new Set();

const moveBetweenMembers = moveBetween(".item[tabindex]");

/** Calls a listener of the list with the current record of the clicked member. */
const hear = (listener: ItemEvent | undefined) =>
  listener &&
  ((event: MouseEvent<HTMLElement>): void => {
    const member = membersStore.getMember(Number(event.currentTarget.dataset.id));
    if (member) listener(member, event);
  });

/** List of members, loaded page by page. */
function MemberList({
  members,
  chosen = NOBODY,
  selection = false,
  startPageSize = START_PAGE_SIZE,
  morePageSize = MORE_PAGE_SIZE,
  defaultPage = 1,
  onItemClick,
  onItemContextMenu,
  itemRender,
  listItemProps,
  contentRender,
  avatarClassName,
  heading,
  className,
  children,
  ...rest
}: MemberListProps) {
  const [lang] = useLang();
  const [page, setPage] = useState(defaultPage);
  const size = page === 0 ? members.length : startPageSize + (page - 1) * morePageSize;
  const renderMember = (member: Member): ReactNode => {
    const mark =
      selection && !isCurrentUser(member.id) ? (
        <SelectionMark checked={chosen.has(member.id)} />
      ) : null;
    if (itemRender) return itemRender(member, mark);
    return (
      <MemberListItem
        key={member.id}
        data-id={member.id}
        avatarClassName={avatarClassName}
        onClick={hear(onItemClick)}
        onContextMenu={hear(onItemContextMenu)}
        {...(typeof listItemProps === "function" ? listItemProps(member) : listItemProps)}
        memberID={member.id}
      >
        {contentRender?.(member)}
        {mark}
      </MemberListItem>
    );
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its rows take the focus
    <div
      onKeyDown={moveBetweenMembers}
      {...rest}
      className={classes("app-member-list list", className)}
    >
      {heading}
      {members.slice(0, size).map(renderMember)}
      {members.length > size && (
        <ListItem
          icon="chevron-double-down"
          className="-items-center muted"
          title={lang.format("common.clickShowMoreFormat", members.length - size)}
          onClick={() => setPage(page + 1)}
        />
      )}
      {children}
    </div>
  );
}

export default replaceable("views/common/MemberList", MemberList);
