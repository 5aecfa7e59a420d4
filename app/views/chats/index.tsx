import { memo, useState } from "react";
import { Redirect } from "wouter";
import { useTimer } from "@/components/hooks/use-timer";
import useWindowSizeType from "@/components/hooks/use-window-size-type";
import SplitPane from "@/components/split-pane";
import config from "@/config";
import { getActiveChatGid, getChatMenuType } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { getLocalConfig, rememberLocalConfig } from "@/core/local-config";
import { getCurrentUserID } from "@/core/profile";
import { classes } from "@/utils/html-helper";
import Routes from "@/views/common/routes";
import type { SectionProps } from "@/views/main/sections";
import ChatsCache from "./chats-cache";
import ChatsDndContainer from "./chats-dnd-container";
import Menu from "./menu";
import useStartChat from "./use-start-chat";
import "@/views/common/mention-source";

const NARROWEST_MENU = 190;
const WIDEST_MENU = 400;
const READ_DELAY = 1000;

const widthKey = (): string => `local.chats.menu.width.${getCurrentUserID()}`;

const readWidth = (): number =>
  Number(getLocalConfig(widthKey())) || Number(config.ui["chats.menu.width"]) || NARROWEST_MENU;

function markActiveChatRead(): void {
  const gid = getActiveChatGid();
  if (gid) chatsStore.muteChatUnreadMessages(gid);
}

/** Where people talk: their chats at the left, the open one beside them. */
function ChatsPage({ className, match, hidden = false }: SectionProps) {
  const { app, filterType, id } = match.params;
  const isHere = app === "chats";
  const menuType = (isHere && filterType) || getChatMenuType();
  const activeChatId = (isHere && id) || getActiveChatGid();
  const startChat = useStartChat(activeChatId);
  const { isSmall } = useWindowSizeType();
  const [width] = useState(readWidth);
  const reading = useTimer();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only sees that somebody is here
    <div
      className={classes("dock app-chats", className, { hidden })}
      onClick={() => reading.start(markActiveChatRead, READ_DELAY)}
    >
      {!hidden && startChat && <Redirect to={Routes.chats.recents.id(startChat)} replace />}
      <SplitPane
        minSize={NARROWEST_MENU}
        maxSize={WIDEST_MENU}
        defaultSize={width}
        onChange={(size) => rememberLocalConfig(widthKey(), size)}
      >
        {!isSmall && <Menu className="dock" filterType={menuType} activeChatId={activeChatId} />}
        <ChatsCache className="dock" activeChatId={activeChatId}>
          <ChatsDndContainer className="dock" />
        </ChatsCache>
      </SplitPane>
    </div>
  );
}

export default memo(ChatsPage);
