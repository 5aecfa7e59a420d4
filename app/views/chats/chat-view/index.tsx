import {
  type HTMLAttributes,
  memo,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import Avatar from "@/components/avatar";
import ErrorBoundary from "@/components/error-boundary";
import useWindowSizeType from "@/components/hooks/use-window-size-type";
import replaceable from "@/components/replaceable";
import SplitPane from "@/components/split-pane";
import config from "@/config";
import type { Chat } from "@/core/im/chat";
import { activeNextChatOnMenu } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { unsentWords } from "@/core/im/unsent-words";
import { getLocalConfig } from "@/core/local-config";
import { membersStore } from "@/core/members/members-store";
import type { User } from "@/core/profile/user";
import { classes } from "@/utils/html-helper";
import useCurrentUser from "@/views/common/use-current-user";
import useLang from "@/views/common/use-lang";
import useUserConfig from "@/views/common/use-user-config";
import ChatTransfers from "@/views/files/chat-transfers";
import {
  ChatTransfersByRTCFailed,
  ChatTransfersByRTCInitiator,
  ChatTransfersByRTCResponder,
} from "@/views/files/chat-transfers-by-rtc";
import "./chat-view.css";
import ChatBody from "@/views/chats/chat-body";
import ChatControlsContext from "@/views/chats/chat-controls";
import { chatControls } from "@/views/chats/chat-controls/controls";
import ChatHeader from "@/views/chats/chat-header";
import ChatSendbox from "@/views/chats/chat-sendbox";
import ChatSendboxReplyView from "@/views/chats/chat-sendbox-reply-view";
import SelectionButtons from "@/views/chats/selection-buttons";
import SelectionContext, { type MessageChoice } from "@/views/chats/selection-context";
import useChat from "@/views/chats/use-chat";
import { describeLock, isLockedFor } from "./locked-chat";
import SidebarPane from "./sidebar-pane";
import useMultiSelection, { useChosen } from "./use-multi-selection";

export interface ChatViewProps extends HTMLAttributes<HTMLDivElement> {
  chatGid: string;
  hidden?: boolean;
  /** Height of the send box, shared by all chats. 0 until the user changes it. */
  splitSize?: number;
  onSplitSizeChange?: (userID: number, height: number) => void;
}

/** One-to-one chats can be marked as deleted although the other member still exists. */
const isWronglyDeleted = ({ isOne2One, isDeleted, theOtherMemberID }: Chat): boolean =>
  isOne2One && isDeleted && !membersStore.peekCacheItem(theOtherMemberID)?.isDeleted;

/** Takes the place of the send box. Its text remains, so that it can be copied. */
function LockedBar({ chat, user }: { chat: Chat; user: User }) {
  const [lang] = useLang();
  const text = unsentWords.drafts.getText(chat.gid);
  return (
    <div className="app-chat-locked">
      <Avatar icon="lock-outline" />
      <div>
        {describeLock(chat, user, lang)}
        {text && (
          <div className="app-chat-locked-draft">
            {lang.string("common.draft")}: <span className="user-selectable">{text}</span>
          </div>
        )}
      </div>
    </div>
  );
}

const LOWEST_SEND_BOX = 100;
/** Initial maximum height of the send box, so that messages have enough space in small windows. */
const UNSIZED = { maxHeight: `max(${LOWEST_SEND_BOX}px, 100% / 3)` };

interface WritablePaneProps extends Pick<ChatViewProps, "splitSize" | "onSplitSizeChange"> {
  chat: Chat;
  userID: number;
  children: ReactNode;
}

/** A component of its own, so that selecting a message doesn't render the message list again. */
function SelectionBar({ choice, onEnd }: { choice: MessageChoice; onEnd: () => void }) {
  return <SelectionButtons chosen={useChosen(choice)} endMultiSelection={onEnd} />;
}

/** Messages with the send box below them, separated by a movable divider. */
function WritablePane({ chat, userID, splitSize, onSplitSizeChange, children }: WritablePaneProps) {
  const { ui } = config;
  const [keptSize] = useState(() =>
    ui["chat.sendbox.enableSyncSize"]
      ? Number(getLocalConfig(`local.chat.sendbox.height.${userID}`))
      : 0,
  );
  const [isSized, setSized] = useState(keptSize > 0);
  const { state, end } = useMultiSelection(chat.gid);
  const { choice } = state;
  return (
    <SplitPane
      split="horizontal"
      primary="second"
      size={splitSize || undefined}
      defaultSize={keptSize || ui["chat.sendbox.height"] || LOWEST_SEND_BOX}
      minSize={ui["chat.sendbox.minHeight"] || LOWEST_SEND_BOX}
      maxSize={(ui["app.windowMinHeight"] || 548) - LOWEST_SEND_BOX}
      pane2Style={isSized || splitSize ? undefined : UNSIZED}
      onChange={(size) => {
        setSized(true);
        onSplitSizeChange?.(userID, size);
      }}
    >
      <div className="dock column">
        <SelectionContext value={state}>{children}</SelectionContext>
        <div className="app-chat-transfers">
          <ChatTransfersByRTCFailed cgid={chat.gid} />
          <ChatTransfersByRTCInitiator cgid={chat.gid} />
          <ChatTransfersByRTCResponder cgid={chat.gid} />
          <ChatTransfers cgid={chat.gid} />
        </div>
        <ChatSendboxReplyView gid={chat.gid} />
      </div>
      <ErrorBoundary>
        {choice && <SelectionBar choice={choice} onEnd={end} />}
        <ChatSendbox chat={chat} className={choice ? "hidden" : "dock"} />
      </ErrorBoundary>
    </SplitPane>
  );
}

/**
 * Removes a selection or caret from a hidden chat. Otherwise the browser searches all following
 * content for its position several times per frame, which is slow with many hidden chats.
 */
function releaseCaret(view: Element | null): void {
  const selection = getSelection();
  if (selection?.anchorNode && view?.contains(selection.anchorNode)) selection.removeAllRanges();
}

/** View of one chat. Hidden chats keep their state and are still updated. */
function ChatView({
  chatGid,
  hidden = false,
  className,
  children,
  splitSize = 0,
  onSplitSizeChange,
  ...rest
}: ChatViewProps) {
  const [lang] = useLang();
  const [chat] = useChat(chatGid);
  const [user] = useCurrentUser();
  const { isSmallerThanNormal } = useWindowSizeType();
  const isSidebarWanted = useUserConfig(`temp.ui.chat.showSidebar.${chatGid}`) === true;
  const view = useRef<HTMLDivElement>(null);
  const isMended = chat ? isWronglyDeleted(chat) : false;
  const isOver = Boolean(chat && user && !chat.isVisible(user.dismissedGroupLife));

  useEffect(() => {
    const known = isMended ? chatsStore.peekCacheItem(chatGid) : null;
    if (!known) return;
    console.error("The one-on-one chat was incorrectly marked as readonly.");
    known.isDeleted = false;
    chatsStore.store(known);
  }, [chatGid, isMended]);
  useLayoutEffect(() => {
    if (hidden) releaseCaret(view.current);
  }, [hidden]);
  useEffect(() => {
    if (isOver && !hidden) activeNextChatOnMenu({ lastChatGid: chatGid });
  }, [chatGid, isOver, hidden]);

  if (!chat || !user) {
    return (
      <div className={classes("app-chat-none dock center-content muted", { hidden })}>
        {lang.string("chats.chat.selectOneOnMenu")}
      </div>
    );
  }
  if (isOver) return null;
  const isLocked = !isMended && isLockedFor(chat, user);
  const hasNoSidebar = isSmallerThanNormal || config.ui["chat.hideAllSidebar"];
  const isSidebarShown = isSidebarWanted && !hasNoSidebar && !chat.isRobot;
  const page = (
    <>
      <ChatHeader cgid={chatGid} forceHideSidebar={hasNoSidebar} />
      <ChatBody gid={chatGid} className="-flex-auto" />
    </>
  );
  return (
    <div
      {...rest}
      ref={view}
      id={`chat-view-${chatGid.replace("&", "_")}`}
      className={classes("app-chat dock", className, `chat-type-${chat.type}`, {
        hidden,
        "chat-readonly": isLocked,
        "has-sidebar": isSidebarShown,
      })}
    >
      <ChatControlsContext value={chatControls}>
        <SidebarPane chat={chat} hidden={hidden} isShown={isSidebarShown}>
          {isLocked ? (
            <div className="dock column">
              {page}
              {!chat.isRobot && <LockedBar chat={chat} user={user} />}
            </div>
          ) : (
            <WritablePane
              // Reset the pane when another user logs in who is a member of the same group.
              key={user.id}
              chat={chat}
              userID={user.id}
              splitSize={splitSize}
              onSplitSizeChange={onSplitSizeChange}
            >
              {page}
            </WritablePane>
          )}
        </SidebarPane>
      </ChatControlsContext>
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatView", memo(ChatView));
