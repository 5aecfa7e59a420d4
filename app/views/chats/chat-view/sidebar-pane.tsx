import { Activity, type ReactNode, useState } from "react";
import SplitPane from "@/components/split-pane";
import type { Chat } from "@/core/im/chat";
import ChatSidebar from "@/views/chats/chat-sidebar";

const SIDEBAR = { defaultSize: 175, minSize: 175, maxSize: 360 };

function describeWidth(width: number): string {
  if (width > 300) return "is-size-lg";
  return width < 220 ? "is-size-sm" : "";
}

export interface SidebarPaneProps {
  chat: Chat;
  /** The chat isn't visible. */
  hidden: boolean;
  isShown: boolean;
  children: ReactNode;
}

/**
 * A chat with its sidebar. The chat keeps its state when the sidebar is toggled, and a hidden
 * sidebar has no subscriptions.
 */
export default function SidebarPane({ chat, hidden, isShown, children }: SidebarPaneProps) {
  const [width, setWidth] = useState(SIDEBAR.defaultSize);
  return (
    <SplitPane split="vertical" primary="second" {...SIDEBAR} onChange={setWidth}>
      {children}
      {isShown && (
        <Activity mode={hidden ? "hidden" : "visible"}>
          <ChatSidebar chat={chat} className={describeWidth(width)} />
        </Activity>
      )}
    </SplitPane>
  );
}
