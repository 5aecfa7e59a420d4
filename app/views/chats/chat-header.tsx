import { type MouseEvent, memo } from "react";
import Button from "@/components/button";
import config from "@/config";
import { getMenuItemsForContext } from "@/core/context-menu";
import { showContextMenuWithItems } from "@/core/context-menu-independent";
import type { Chat } from "@/core/im/chat";
import type { Lang } from "@/core/lang";
import platform from "@/platform";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import ChatTitle from "./chat-title";
import useChat from "./use-chat";

export interface ChatHeaderProps {
  cgid: string;
  className?: string;
}

interface Tool {
  readonly id: string;
  readonly icon: string;
  readonly label: string;
  readonly className?: string;
  readonly click: (event: MouseEvent<HTMLElement>) => unknown;
}

function createTools(chat: Chat, lang: Lang): Tool[] {
  const getActions = () => getMenuItemsForContext("chat.toolbar.more", { chat });
  const more: Tool = {
    id: "chat-more",
    icon: "sprite-more",
    label: lang.string("common.more"),
    click: (event) => {
      const options = { position: { direction: "bottom-left" } };
      showContextMenuWithItems("chat.toolbar.more", getActions(), { event, options });
    },
  };
  return getActions().length > 0 ? [more] : [];
}

const handleDoubleClick = (): void => {
  void platform.call("ui.handleTitlebarDblClick");
};

/** The top of a chat: its name and what can be done with it. The window is dragged by it. */
function ChatHeader({ cgid, className }: ChatHeaderProps) {
  const [lang] = useLang();
  const [chat] = useChat(cgid);
  const tools = chat && !config.ui["chat.simpleChatView"] ? createTools(chat, lang) : [];
  const isMac = document.body.classList.contains("os-mac");
  return (
    <header
      className={classes("app-chat-header user-app-dragable", className)}
      {...(isMac && { onDoubleClick: handleDoubleClick })}
    >
      <ChatTitle cgid={cgid} />
      {tools.length > 0 && (
        <div className="app-chat-header-toolbar">
          {tools.map((tool, place) => (
            <Button
              key={tool.id}
              className={classes(
                "app-chat-header-toolbar-item iconbutton -rounded",
                tool.className,
                // The last hint would leave the window.
                place === tools.length - 1 ? "hint--bottom-left" : "hint--bottom-right",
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

export default memo(ChatHeader);
