import {
  type HTMLAttributes,
  type MouseEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import Heading from "@/components/heading";
import { bindHotkeys } from "@/components/hotkeys";
import Icon from "@/components/icon";
import Spinner from "@/components/spinner";
import { showContextMenu } from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import { chatsStore, type SearchChatsOptions } from "@/core/im/chats-store";
import { openChatToWrite, sendContentToChat } from "@/core/im/send-box-bridge";
import { isUserOnline } from "@/core/profile";
import { classes, scrollIntoView } from "@/utils/html-helper";
import ChatListItem from "@/views/chats/chat-list-item";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import { isTooShort } from "./search-text";

export interface MenuSearchListProps extends HTMLAttributes<HTMLDivElement> {
  search: string;
  filter?: SearchChatsOptions["chatType"];
  /** False where somebody else opens what is chosen. */
  activeChatOnClick?: boolean;
  /** Enter was pressed before this text had been searched: its first result opens by itself. */
  opensFirst?: boolean;
}

/** The field that the text comes from, and the scope of its keys. */
export const SEARCH_INPUT = "chatsMenuSearchInput";
export const SEARCH_SCOPE = "chatsMenuSearch";

const MAX_SHOWN = 50;

const rowIdOf = (gid: string): string => `menuChatSearchListItem-${gid}`;

const leaveSearch = (): void => document.getElementById(SEARCH_INPUT)?.blur();

/** What stands in the field now; the search follows it a moment later. */
const readTyped = (): string | undefined => {
  const field = document.getElementById(SEARCH_INPUT);
  return field instanceof HTMLInputElement ? field.value : undefined;
};

interface Found {
  /** The text that was searched last. */
  readonly question: string;
  readonly chats: readonly Chat[] | null;
  readonly isLoading: boolean;
}

/** What the newest question has found; answers to older ones are dropped. */
function useSearch(search: string, chatType: SearchChatsOptions["chatType"] = ""): Found {
  const [found, setFound] = useState<Found>({ question: "", chats: null, isLoading: false });
  const newest = useRef<object>(null);
  const [connection, setConnection] = useState(0);
  useReconnect(!isUserOnline(), () => setConnection(connection + 1));
  useEffect(() => {
    // That is no question: the one before still gets its answer.
    if (isTooShort(search)) return;
    const question = {};
    newest.current = question;
    const take = (chats: readonly Chat[]): void => {
      if (newest.current === question) setFound({ question: search, chats, isLoading: false });
    };
    setFound((last) => ({ ...last, isLoading: true }));
    const options = { includeReadonly: true, searchFromRemote: true, includeNotification: true };
    chatsStore.searchChats(search, { ...options, chatType }).then(take, (error: unknown) => {
      console.warn("The chats can't be searched.", error);
      take([]);
    });
  }, [search, chatType, connection]);
  return found;
}

const gidAt = ({ target }: MouseEvent): string | undefined => {
  const row = target instanceof Element ? target.closest<HTMLElement>("[data-gid]") : null;
  return row?.dataset.gid;
};

/** Chats and people that a text names. The keys come from the field that the text is typed into. */
export default function MenuSearchList({
  search,
  filter = "",
  activeChatOnClick = true,
  opensFirst = false,
  className,
  children,
  ...rest
}: MenuSearchListProps) {
  const [lang] = useLang();
  const { question, chats, isLoading } = useSearch(search, filter);
  const [chosen, setChosen] = useState<{ chats: Found["chats"]; gid: string }>();
  const shown = (!isLoading && chats?.slice(0, MAX_SHOWN)) || [];
  /** A new list begins with its first result. */
  const chosenPlace =
    chosen?.chats === chats ? shown.findIndex(({ gid }) => gid === chosen?.gid) : 0;
  const current = shown[Math.max(0, chosenPlace)]?.gid;
  const choose = (gid: string | undefined): void => {
    if (gid && gid !== current) setChosen({ chats, gid });
  };
  const open = (gid: string | undefined): boolean => {
    if (!gid || !activeChatOnClick) return false;
    // The opened chat takes the keyboard only from whoever has done with searching.
    leaveSearch();
    openChatToWrite(gid, { autoScrollBehavior: "always,start" });
    return true;
  };
  const pressKey = useEffectEvent((key: "up" | "down" | "enter"): false => {
    const place = shown.findIndex(({ gid }) => gid === current);
    if (key === "enter") {
      // Further letters may name somebody else.
      if ((readTyped() ?? search) === search) open(current);
    } else if (place >= 0) {
      choose(shown.at((place + (key === "up" ? -1 : 1)) % shown.length)?.gid);
    }
    return false;
  });
  useEffect(
    () =>
      bindHotkeys(SEARCH_SCOPE, {
        up: () => pressKey("up"),
        down: () => pressKey("down"),
        enter: () => pressKey("enter"),
        esc: () => {
          leaveSearch();
          // Whoever was in the middle of a message writes on.
          sendContentToChat("");
          return false;
        },
      }),
    [],
  );
  const isAnswered = !isLoading && question === search;
  const openFirst = useEffectEvent(() => open(current));
  useEffect(() => {
    if (opensFirst && isAnswered) openFirst();
  }, [opensFirst, isAnswered]);
  useEffect(() => {
    if (current) scrollIntoView(document.getElementById(rowIdOf(current)), { behavior: "smooth" });
  }, [current]);

  const describe = (): string => {
    if (isLoading) return "";
    if (chats && chats.length > 0) {
      const isMore = chats.length > MAX_SHOWN;
      const count = isMore ? lang.format("common.moreThan", MAX_SHOWN) : chats.length;
      return `${lang.string("chat.menu.searchResult")} (${count})`;
    }
    if (isTooShort(search)) return lang.string("chat.menu.searchTooShort");
    return chats ? lang.format("chat.menu.emptySearchResultTip", search) : "";
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the search field has the keys
    <div
      {...rest}
      className={classes("app-menu-search-list list compact", className, {
        "overflow-hidden": isLoading,
        "is-empty": shown.length === 0,
      })}
      onPointerMove={(event) => choose(gidAt(event))}
      onMouseDown={(event) => {
        // Rows take no focus: it stays with the field, or goes to the chat that opens.
        if (event.button !== 0 || open(gidAt(event))) event.preventDefault();
      }}
      onContextMenu={(event) => {
        const chat = gidAt(event);
        if (chat) showContextMenu("chat.menu", { event, chat, menuType: filter, viewType: "" });
      }}
    >
      <Heading type="div" title={describe()} role="status" />
      {isLoading && <Spinner style={{ marginTop: 4 }} />}
      {shown.map(({ gid }) => (
        <ChatListItem
          key={gid}
          gid={gid}
          id={rowIdOf(gid)}
          data-gid={gid}
          className={classes("item", { hover: gid === current })}
          showStatusDot
        />
      ))}
      {!isLoading && (chats?.length ?? 0) > MAX_SHOWN && (
        <div className="app-menu-search-more muted">
          <Icon name="alert-circle-outline" />
          {lang.string("chat.menu.resultTooMany")}
        </div>
      )}
      {children}
    </div>
  );
}
