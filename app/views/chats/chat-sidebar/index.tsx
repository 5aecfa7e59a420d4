import { type HTMLAttributes, memo, useEffect } from "react";
import replaceable from "@/components/replaceable";
import TabPane from "@/components/tab-pane";
import Tabs from "@/components/tabs";
import type { Chat } from "@/core/im/chat";
import { classes } from "@/utils/html-helper";
import { PERF_HAS_MARK, PERF_MARK } from "@/utils/perf";
import useLang from "@/views/common/use-lang";
import ChatSidebarFiles from "./chat-sidebar-files";
import ChatSidebarPeoples from "./chat-sidebar-peoples";
import ChatSidebarProfile from "./chat-sidebar-profile";
import ChatSidebarSystem from "./chat-sidebar-system";
import "./chat-sidebar.css";

export interface ChatSidebarProps extends HTMLAttributes<HTMLElement> {
  chat: Chat;
}

/** Marks that a measuring tool sets before it opens a sidebar. */
const BEGIN_MARKS = ["beginOpenOne2oneChatSidebar", "beginOpenSystemChatSidebar"];

function nameFirstTab({ isOne2One, isSystem }: Chat): "profile" | "recentContacts" | "peoples" {
  if (isOne2One) return "profile";
  return isSystem ? "recentContacts" : "peoples";
}

function ChatSidebar({ chat, className, children, ...rest }: ChatSidebarProps) {
  const [lang] = useLang();
  const first = nameFirstTab(chat);
  useEffect(() => {
    PERF_MARK("chatSidebarShowed", BEGIN_MARKS.find(PERF_HAS_MARK));
  }, []);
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

export default replaceable("views/chats/ChatSidebar", memo(ChatSidebar));
