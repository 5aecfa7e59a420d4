import { type HTMLAttributes, memo } from "react";
import TabPane from "@/components/tab-pane";
import Tabs from "@/components/tabs";
import type { Chat } from "@/core/im/chat";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import ChatSidebarFiles from "./chat-sidebar-files";
import ChatSidebarPeoples from "./chat-sidebar-peoples";
import ChatSidebarProfile from "./chat-sidebar-profile";
import ChatSidebarSystem from "./chat-sidebar-system";
import "./chat-sidebar.css";

export interface ChatSidebarProps extends HTMLAttributes<HTMLElement> {
  chat: Chat;
}

function nameFirstTab({ isOne2One, isSystem }: Chat): "profile" | "recentContacts" | "peoples" {
  if (isOne2One) return "profile";
  return isSystem ? "recentContacts" : "peoples";
}

function ChatSidebar({ chat, className, children, ...rest }: ChatSidebarProps) {
  const [lang] = useLang();
  const first = nameFirstTab(chat);
  return (
    <aside {...rest} className={classes("app-chat-sidebar dock white", className)}>
      <div className="app-chat-sidebar-top user-app-dragable" />
      <Tabs className="-flex-auto" defaultActivePaneKey={first}>
        <TabPane key={first} label={lang.string(`chat.sidebar.tab.${first}.label`)}>
          {first === "profile" && <ChatSidebarProfile gid={chat.gid} />}
          {first === "recentContacts" && <ChatSidebarSystem chat={chat} />}
          {first === "peoples" && <ChatSidebarPeoples chat={chat} />}
        </TabPane>
        <TabPane key="files" label={lang.string("chat.sidebar.tab.files.label")}>
          <ChatSidebarFiles cgid={chat.gid} />
        </TabPane>
      </Tabs>
      {children}
    </aside>
  );
}

export default memo(ChatSidebar);
