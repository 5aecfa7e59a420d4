import {
  type HTMLAttributes,
  type MouseEvent,
  memo,
  use,
  useCallback,
  useEffect,
  useState,
} from "react";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import Spinner from "@/components/spinner";
import { showContextMenu } from "@/core/context-menu";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { onActiveChat } from "@/core/im/chat-active-state";
import { membersStore } from "@/core/members/members-store";
import { isCurrentUser } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { classes } from "@/utils/html-helper";
import ChatControlsContext from "@/views/chats/chat-controls";
import EmptyNote from "@/views/common/empty-note";
import MemberList from "@/views/common/member-list";
import MemberListItem from "@/views/common/member-list-item";
import SelectionMark from "@/views/common/members-select-dialog/selection-mark";
import useGrowingCount from "@/views/common/use-growing-count";
import useLang from "@/views/common/use-lang";
import { showMemberCard } from "./member-card";
import PeopleActions from "./people-actions";
import usePeople from "./use-people";

type RowEvent = (event: MouseEvent<HTMLElement>) => unknown;

interface PersonProps {
  memberID: number;
  /** Only one row is a tab stop. */
  tabIndex: number;
  rank: "owner" | "admin" | "member";
  /** The member can't write in the group. */
  isBlocked: boolean;
  /** Undefined if members can't be selected. */
  isChosen: boolean | undefined;
  onClick: RowEvent;
  onContextMenu: RowEvent;
}

const RANK_ICONS = { owner: "sprite-member-admin", admin: "sprite-member-admin hue-rotate" };

/** Memoized, because groups can have thousands of members. */
const Person = memo(function Person({ rank, isBlocked, isChosen, ...row }: PersonProps) {
  const [lang] = useLang();
  const blocked = lang.string("chat.committers.blocked");
  const admin = lang.string("chat.role.admin");
  return (
    <MemberListItem
      {...row}
      data-id={row.memberID}
      {...(isChosen !== undefined && { role: "checkbox", "aria-checked": isChosen })}
    >
      {isBlocked && (
        <Icon name="account-lock-outline" title={blocked} aria-label={blocked} role="img" />
      )}
      {rank !== "member" && (
        <Icon name={RANK_ICONS[rank]} title={admin} aria-label={admin} role="img" />
      )}
      {isChosen !== undefined && <SelectionMark checked={isChosen} />}
    </MemberListItem>
  );
});

const STEPS = { first: 40, more: 40 };
/** Distance between the list and a member's card, in pixels. */
const CARD_GAP = 20;

const findMember = ({ currentTarget }: MouseEvent<HTMLElement>): Member =>
  membersStore.getMemberOrTemp(Number(currentTarget.dataset.id));

function toggle(ids: ReadonlySet<number> | null, id: number): ReadonlySet<number> {
  const changed = new Set(ids);
  if (!changed.delete(id)) changed.add(id);
  return changed;
}

export interface ChatSidebarPeoplesProps extends HTMLAttributes<HTMLDivElement> {
  chat: Chat;
}

function ChatSidebarPeoples({ chat, className, children, ...rest }: ChatSidebarPeoplesProps) {
  const { gid } = chat;
  const { total, list, isFailed, retry } = usePeople(chat);
  const [count, endID] = useGrowingCount(total, STEPS);
  const members = list(count);
  const controls = use(ChatControlsContext);
  /** Ids of the selected members. Null while selecting is off. */
  const [chosen, setChosen] = useState<ReadonlySet<number> | null>(null);
  const isSelecting = chosen !== null;
  const endSelection = (): void => setChosen(null);
  useEffect(() => {
    const id = onActiveChat((active) => {
      if (active !== gid) setChosen(null);
    });
    return () => {
      events.off(id);
    };
  }, [gid]);

  const press = useCallback<RowEvent>(
    (event) => {
      const member = findMember(event);
      if (isSelecting) {
        if (!isCurrentUser(member.id)) setChosen((last) => toggle(last, member.id));
        return;
      }
      const showMentionBtn = controls?.canMention(gid);
      showMemberCard(event, member, { showMentionBtn, gap: CARD_GAP });
    },
    [gid, controls, isSelecting],
  );
  const openMenu = useCallback<RowEvent>(
    (event) => {
      const member = findMember(event);
      const start = () => setChosen(new Set(isCurrentUser(member.id) ? [] : [member.id]));
      const choice = isSelecting ? {} : { onClickMultiSelection: start };
      showContextMenu("chat.sidebar.member", { event, chat, member, ...choice });
    },
    [chat, isSelecting],
  );

  const { whitelist } = chat;
  const canSpeak = (member: Member): boolean =>
    whitelist ? whitelist.has(member.id) : chat.isCommitter(member);
  const rankOf = (member: Member): PersonProps["rank"] => {
    if (!chat.isAdmin(member)) return "member";
    return chat.isOwner(member) ? "owner" : "admin";
  };
  const renderPerson = (member: Member) => (
    <Person
      key={member.id}
      memberID={member.id}
      tabIndex={member === members[0] ? 0 : -1}
      rank={rankOf(member)}
      isBlocked={!canSpeak(member)}
      isChosen={isSelecting && !isCurrentUser(member.id) ? chosen.has(member.id) : undefined}
      onClick={press}
      onContextMenu={openMenu}
    />
  );
  return (
    <div {...rest} className={classes("app-chat-sidebar-peoples column", className)}>
      {members.length > 0 ? (
        <MemberList
          className="scrollbar-hover -flex-auto"
          members={members}
          defaultPage={0}
          itemRender={renderPerson}
        >
          {count < total && <div id={endID} className="app-members-end" />}
        </MemberList>
      ) : isFailed ? (
        <EmptyNote error="SOCKET_TIMEOUT" reload={retry} />
      ) : (
        <Spinner className="-flex-auto" />
      )}
      {!chat.isSystem && <PeopleActions chat={chat} chosen={chosen} onEnd={endSelection} />}
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatSidebarPeoples", ChatSidebarPeoples);
