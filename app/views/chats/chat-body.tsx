import type { HTMLAttributes } from "react";
import { classes } from "@/utils/html-helper";
import ChatBulletinBanner from "./chat-bulletin-banner";
import ChatMessages from "./chat-messages";
import ChatPinnedMessagesView from "./chat-pinned-messages-view";

export interface ChatBodyProps extends HTMLAttributes<HTMLDivElement> {
  gid: string;
}

export default function ChatBody({ gid, className, ...rest }: ChatBodyProps) {
  return (
    <div {...rest} className={classes("app-chat-body column single", className)}>
      <ChatPinnedMessagesView gid={gid} />
      <ChatBulletinBanner gid={gid} />
      <ChatMessages gid={gid} />
    </div>
  );
}
