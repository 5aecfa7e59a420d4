import { type MouseEvent, memo } from "react";
import Button from "@/components/button";
import replaceable from "@/components/replaceable";
import config from "@/config";
import type { Conference } from "@/core/conference/conference";
import { joinConference } from "@/core/conference/conference-api";
import { canUseConference } from "@/core/conference/conference-helper";
import { getMenuItemsForContext } from "@/core/context-menu";
import { showContextMenuWithItems } from "@/core/context-menu-independent";
import type { Chat } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";
import { perform } from "@/core/server/perform";
import platform from "@/platform";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useUserConfig from "@/views/common/use-user-config";
import { createConferenceProcedures } from "@/views/conference/create-conference";
import { useOpenConference } from "@/views/conference/use-open-conference";
import { showChatsHistoryWindow } from "@/views/history/history-window";
import ChatTitle from "./chat-title";
import useChat from "./use-chat";

export interface ChatHeaderProps {
  cgid: string;
  className?: string;
  /** Hides the sidebar and its button, because the window is too narrow. */
  forceHideSidebar?: boolean;
}

interface Tool {
  readonly id: string;
  readonly icon: string;
  readonly label: string;
  readonly className?: string;
  readonly click: (event: MouseEvent<HTMLElement>) => unknown;
}

const getActions = (chat: Chat) => getMenuItemsForContext("chat.toolbar.more", { chat });

function createMoreTool(chat: Chat, lang: Lang): Tool | false {
  if (getActions(chat).length === 0) return false;
  return {
    id: "chat-more",
    icon: "sprite-more",
    label: lang.string("common.more"),
    click: (event) => {
      const options = { position: { direction: "bottom-left" } };
      showContextMenuWithItems("chat.toolbar.more", getActions(chat), { event, options });
    },
  };
}

const createConferenceTool = (chat: Chat, open: Conference | null, lang: Lang): Tool => ({
  id: "create-conference",
  icon: open ? "phone-incoming text-blue" : "phone text-blue",
  label: lang.string(open ? "conference.join" : "conference.create"),
  click: (event) => {
    event.preventDefault();
    void (open ? joinConference(open.number) : perform(() => createConferenceProcedures(chat)));
  },
});

const createHistoryTool = ({ gid }: Chat, lang: Lang): Tool => ({
  id: "chat-history",
  icon: "sprite-chat-history",
  label: lang.string("chat.toolbar.history"),
  click: () => showChatsHistoryWindow(gid),
});

const createSidebarTool = ({ gid }: Chat, isShown: boolean, lang: Lang): Tool => ({
  id: "chat-sidebar",
  icon: "sprite-sidebar",
  label: lang.string(isShown ? "chat.sidebar.close" : "chat.toolbar.sidebar"),
  click: () => getAllUserConfig()?.setChatSidebarShow(gid, !isShown),
});

const handleDoubleClick = (): void => {
  void platform.call("ui.handleTitlebarDblClick");
};

/** Header of a chat with its name and tools. It is also the drag area of the window. */
function ChatHeader({ cgid, className, forceHideSidebar = false }: ChatHeaderProps) {
  const [lang] = useLang();
  const [chat] = useChat(cgid);
  const isSidebarShown = useUserConfig(`temp.ui.chat.showSidebar.${cgid}`) === true;
  const hasConferences = chat != null && canUseConference(cgid);
  const conference = useOpenConference(cgid, hasConferences);
  const tools: readonly (Tool | false)[] =
    chat && !config.ui["chat.simpleChatView"]
      ? [
          createMoreTool(chat, lang),
          hasConferences && createConferenceTool(chat, conference, lang),
          !config.ui["chat.disableChatHistory"] && createHistoryTool(chat, lang),
          !chat.isNotification &&
            !chat.isBot &&
            !forceHideSidebar &&
            createSidebarTool(chat, isSidebarShown, lang),
        ]
      : [];
  const shown = tools.filter((tool) => tool !== false);
  const isMac = document.body.classList.contains("os-mac");
  return (
    <header
      className={classes("app-chat-header user-app-dragable", className)}
      {...(isMac && { onDoubleClick: handleDoubleClick })}
    >
      <ChatTitle cgid={cgid} />
      {shown.length > 0 && (
        <div className="app-chat-header-toolbar">
          {shown.map((tool, place) => (
            <Button
              key={tool.id}
              className={classes(
                "app-chat-header-toolbar-item iconbutton -rounded",
                tool.className,
                // Align the last tooltip to the left, so that it stays within the window.
                place === shown.length - 1 ? "hint--bottom-left" : "hint--bottom-right",
              )}
              icon={tool.icon}
              data-id={tool.id}
              data-hint={tool.label}
              onClick={tool.click}
            />
          ))}
        </div>
      )}
    </header>
  );
}

export default replaceable("views/chats/ChatHeader", memo(ChatHeader));
