import type { AnchorHTMLAttributes } from "react";
import ListItem from "@/components/list-item";
import { Chat } from "@/core/im/chat";
import { Member } from "@/core/profile/member";
import { classes } from "@/utils/html-helper";
import ChatListItem from "@/views/chats/chat-list-item";
import MemberListItem from "@/views/common/member-list-item";
import type { SelectEntry } from "./choice";

export interface SelectRowProps extends AnchorHTMLAttributes<HTMLAnchorElement> {
  entry: SelectEntry;
}

/** Row for an entry. The children are rendered at its end. */
export default function SelectRow({ entry, children, ...rest }: SelectRowProps) {
  const row = { ...rest, "data-row": "" };
  if (entry instanceof Chat) {
    return (
      <ChatListItem {...row} gid={entry.gid}>
        {children}
      </ChatListItem>
    );
  }
  if (entry instanceof Member) {
    return (
      <MemberListItem {...row} memberID={entry.id}>
        {children}
      </MemberListItem>
    );
  }
  const { id: _id, className, ...fields } = entry;
  return (
    <ListItem
      {...fields}
      {...row}
      className={classes("-items-center", className)}
      actions={children}
    />
  );
}
