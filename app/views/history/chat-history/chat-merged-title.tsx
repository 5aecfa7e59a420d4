import {
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type WheelEvent,
} from "react";
import Button from "@/components/button";
import { pressable } from "@/components/pressable";
import { handleTabKey } from "@/components/tabs";
import type { Chat } from "@/core/im/chat";
import { classes, scrollIntoView } from "@/utils/html-helper";
import { ChatMarks } from "@/views/chats/chat-title";
import ChatNameSpan from "@/views/common/chat-name-span";
import useChatName from "@/views/common/use-chat-name";
import useLang from "@/views/common/use-lang";

export interface ChatMergedTitleProps {
  chat: Chat;
  activeGid: string;
  setActiveChat: (gid: string) => void;
  pagerView?: ReactNode;
}

const LONGEST_STEP = 120;

/**
 * Returns whether the tabs need scroll buttons. Measured after each render, because the names can
 * change.
 */
function useOverflow(strip: React.RefObject<HTMLElement | null>): boolean {
  const [isTooLong, setTooLong] = useState(false);
  const measure = (): void => {
    const { scrollWidth = 0, clientWidth = 0 } = strip.current ?? {};
    setTooLong(scrollWidth > clientWidth);
  };
  useLayoutEffect(measure);
  useEffect(() => {
    window.addEventListener("resize", measure);
    return () => window.removeEventListener("resize", measure);
  });
  return isTooLong;
}

/** Renders nothing until the chat is known, because the server may refuse it. */
function IfKnown({ cgid, children }: { cgid: string; children: ReactNode }) {
  return useChatName(cgid) ? children : null;
}

/** Tabs for a group and the groups that were merged into it. */
export default function ChatMergedTitle({
  chat,
  activeGid,
  setActiveChat,
  pagerView,
}: ChatMergedTitleProps) {
  const [lang] = useLang();
  const strip = useRef<HTMLElement>(null);
  const isTooLong = useOverflow(strip);
  const step = (direction: 1 | -1): void => {
    const distance = Math.min(LONGEST_STEP, Math.floor((strip.current?.clientWidth ?? 0) / 2));
    strip.current?.scrollBy({ left: direction * distance });
  };
  const scrollSideways = ({ deltaY }: WheelEvent): void => {
    strip.current?.scrollBy({ left: deltaY });
  };
  const renderTab = (gid: string) => {
    const isActive = gid === activeGid;
    const tab = {
      className: classes({ active: isActive }),
      "aria-selected": isActive,
      tabIndex: isActive ? 0 : -1,
      onClick: ({ currentTarget }: { currentTarget: HTMLElement }) => {
        scrollIntoView(currentTarget);
        setActiveChat(gid);
      },
    };
    return (
      <a {...tab} {...pressable(tab, "tab")}>
        <ChatNameSpan cgid={gid} className="title" type={gid === chat.gid ? "strong" : "span"} />
        {gid === chat.gid && <ChatMarks chat={chat} />}
      </a>
    );
  };
  return (
    <div className="app-chat-merged-title">
      {/* biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: the tabs lead to the pages below */}
      <nav ref={strip} role="tablist" onKeyDown={handleTabKey} onWheel={scrollSideways}>
        {renderTab(chat.gid)}
        {chat.mergedChats.map((gid) => (
          <IfKnown key={gid} cgid={gid}>
            {renderTab(gid)}
          </IfKnown>
        ))}
      </nav>
      {isTooLong &&
        (
          [
            [-1, "menu-left", "pager.prev"],
            [1, "menu-right", "pager.next"],
          ] as const
        ).map(([direction, icon, label]) => (
          <Button
            key={icon}
            className="small"
            icon={icon}
            aria-label={lang.string(label)}
            tabIndex={-1}
            onClick={() => step(direction)}
          />
        ))}
      {pagerView}
    </div>
  );
}
