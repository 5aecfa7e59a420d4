import {
  type HTMLAttributes,
  memo,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useReducer,
  useState,
} from "react";
import ErrorBoundary from "@/components/error-boundary";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import config from "@/config";
import {
  activeNextChatOnMenu,
  getActiveChatGid,
  isChatsAppActive,
  setActiveChat,
} from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { getActivatedCacheChatsGID, isChatsCacheChanged } from "@/core/im/im-ui/view-cache";
import { rememberLocalConfig } from "@/core/local-config";
import { getRoutePathArray } from "@/core/ui/router";
import { classes } from "@/utils/html-helper";
import { convertTimes } from "@/utils/string-helper";
import useCurrentUser from "@/views/common/use-current-user";
import useLang from "@/views/common/use-lang";
import ChatView from "./chat-view";

export interface ChatsCacheProps extends HTMLAttributes<HTMLDivElement> {
  activeChatId?: string | null | undefined;
}

/** Interval in milliseconds for removing unused views if none are kept. */
const SHORTEST_CHECK = 900_000;

/** Returns the chats whose views stay mounted, in a stable order. */
function useKeptChats(activeChatId: string | null | undefined): readonly string[] {
  const [notice, check] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => {
    // Create the chat with a colleague to whom nobody has written yet.
    if (!activeChatId || chatsStore.hasCacheItem(activeChatId)) return;
    if (chatsStore.getChat(activeChatId)?.gid === activeChatId) check();
    // `notice` repeats this, because nobody may have been logged in before.
  }, [activeChatId, notice]);
  useEffect(() => {
    const id = chatsStore.subscribeChatsReadyEvent(check);
    const life = convertTimes(config.ui["chat.cacheLife"]);
    const timer = setInterval(() => isChatsCacheChanged() && check(), life || SHORTEST_CHECK);
    return () => {
      chatsStore.unsubscribeChatsReadyEvent(id);
      clearInterval(timer);
    };
  }, []);
  // `notice` triggers a new calculation.
  return useMemo(() => getActivatedCacheChatsGID(activeChatId), [activeChatId, notice]);
}

/**
 * Keeps the route and the visible chat in sync. If a chat doesn't exist any more, the next one is
 * opened.
 */
function useFollowedRoute(activeChatId: string | null | undefined): void {
  useEffect(() => {
    if (!config.ui["chat.autoActiveNextChat"] || !isChatsAppActive() || !chatsStore.isReady) return;
    const opened = getRoutePathArray()[2];
    // The route is already changing to another chat.
    if (opened && opened !== activeChatId) return;
    if (!activeChatId || !chatsStore.getChat(activeChatId)) activeNextChatOnMenu();
    else if (activeChatId !== getActiveChatGid()) setActiveChat(activeChatId);
  }, [activeChatId]);
}

/** View of the open chat, and hidden views of recently opened ones. */
function ChatsCache({ className, activeChatId, children, ...rest }: ChatsCacheProps) {
  const [lang] = useLang();
  const [user] = useCurrentUser();
  const [sendBoxHeights, setSendBoxHeights] = useState<Record<number, number>>({});
  const gids = useKeptChats(activeChatId);
  useFollowedRoute(activeChatId);
  // Keep the reference stable, otherwise all mounted chats would render again.
  const shareHeight = useCallback((userID: number, height: number): void => {
    if (!config.ui["chat.sendbox.enableSyncSize"]) return;
    rememberLocalConfig(`local.chat.sendbox.height.${userID}`, height);
    setSendBoxHeights({ [userID]: height });
  }, []);
  return (
    <div {...rest} className={classes("app-chats-cache", className)}>
      {gids.map((gid) => (
        <ErrorBoundary key={gid}>
          <ChatView
            chatGid={gid}
            hidden={gid !== activeChatId}
            splitSize={sendBoxHeights[user?.id ?? 0] ?? 0}
            onSplitSizeChange={shareHeight}
          />
        </ErrorBoundary>
      ))}
      {/* After the login, a chat opens by itself. */}
      {gids.length === 0 && chatsStore.isReady && (
        <div className="note dock is-late">
          <Icon name="comment-multiple-outline" />
          {lang.string("chats.chat.selectOneOnMenu")}
        </div>
      )}
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatsCache", memo(ChatsCache));
