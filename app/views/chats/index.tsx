import { memo } from "react";
import { Redirect } from "wouter";
import { useTimer } from "@/components/hooks/use-timer";
import useWindowSizeType from "@/components/hooks/use-window-size-type";
import replaceable from "@/components/replaceable";
import { getActiveChatGid, getChatMenuType } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { classes } from "@/utils/html-helper";
import type { SectionProps } from "@/views/main/sections";
import ChatsCache from "./chats-cache";
import ChatsDndContainer from "./chats-dnd-container";
import Menu from "./menu";
import MenuPane from "./menu/menu-pane";
import useStartRoute from "./use-start-route";
import "@/views/common/mention-source";

const READ_DELAY = 1000;

function markActiveChatRead(): void {
  const gid = getActiveChatGid();
  if (gid) chatsStore.muteChatUnreadMessages(gid);
}

function ChatsPage({ className, match, hidden = false }: SectionProps) {
  const { app, filterType, id } = match.params;
  const isHere = app === "chats";
  const menuType = (isHere && filterType) || getChatMenuType();
  const activeChatId = (isHere && id) || getActiveChatGid();
  const startRoute = useStartRoute(id, activeChatId, menuType);
  const { isSmall } = useWindowSizeType();
  const reading = useTimer();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only sees that somebody is here
    <div
      className={classes("dock app-chats", className, { hidden })}
      onClick={() => reading.start(markActiveChatRead, READ_DELAY)}
    >
      {!hidden && startRoute && <Redirect to={startRoute} replace />}
      <MenuPane>
        {!isSmall && <Menu className="dock" filterType={menuType} activeChatId={activeChatId} />}
        <ChatsCache className="dock" activeChatId={activeChatId}>
          <ChatsDndContainer className="dock" />
        </ChatsCache>
      </MenuPane>
    </div>
  );
}

export default replaceable("views/chats/Index", memo(ChatsPage));
