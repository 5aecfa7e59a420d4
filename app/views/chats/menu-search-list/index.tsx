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
import replaceable from "@/components/replaceable";
import Spinner from "@/components/spinner";
import { showContextMenu } from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import { chatsStore, type SearchChatsOptions } from "@/core/im/chats-store";
import { openChatToWrite } from "@/core/im/send-box-bridge";
import type { Lang } from "@/core/lang";
import { isUserOnline } from "@/core/profile";
import { classes, scrollIntoView } from "@/utils/html-helper";
import ChatListItem from "@/views/chats/chat-list-item";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import { isTooShort } from "./search-text";

export interface MenuSearchListProps extends HTMLAttributes<HTMLDivElement> {
  search: string;
  filter?: SearchChatsOptions["chatType"];
  /** False if the caller opens the selected chat. */
  activeChatOnClick?: boolean;
  /**
   * If given, the first result is opened once the search has finished, because Enter was pressed
   * before. Called afterwards, also if nothing was found.
   */
  onOpenFirst?: (() => void) | undefined;
}

/** Id of the search field, and scope of its keyboard shortcuts. */
export const SEARCH_INPUT = "chatsMenuSearchInput";
export const SEARCH_SCOPE = "chatsMenuSearch";

const MAX_SHOWN = 50;

const rowIdOf = (gid: string): string => `menuChatSearchListItem-${gid}`;

const leaveSearch = (): void => document.getElementById(SEARCH_INPUT)?.blur();

/** Returns the current text of the field. The search is delayed, so its text may be older. */
const readTyped = (): string | undefined => {
  const field = document.getElementById(SEARCH_INPUT);
  return field instanceof HTMLInputElement ? field.value : undefined;
};

interface Found {
  /** Text of the last completed search. */
  readonly question: string;
  readonly chats: readonly Chat[] | null;
  readonly isLoading: boolean;
}

/** Returns the results of the latest search. Results of earlier ones are ignored. */
function useSearch(search: string, chatType: SearchChatsOptions["chatType"] = ""): Found {
  const [found, setFound] = useState<Found>({ question: "", chats: null, isLoading: false });
  const newest = useRef<object>(null);
  const [connection, setConnection] = useState(0);
  useReconnect(found.isLoading || !isUserOnline(), () => setConnection(connection + 1));
  useEffect(() => {
    // The text is too short for a search. Keep the results of the previous one.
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

function describeResult(lang: Lang, search: string, { chats, isLoading }: Found): string {
  if (isLoading) return "";
  if (chats && chats.length > 0) {
    const isMore = chats.length > MAX_SHOWN;
    const count = isMore ? lang.format("common.moreThan", MAX_SHOWN) : chats.length;
    return `${lang.string("chat.menu.searchResult")} (${count})`;
  }
  if (isTooShort(search)) return lang.string("chat.menu.searchTooShort");
  return chats ? lang.format("chat.menu.emptySearchResultTip", search) : "";
}

const gidAt = ({ target }: MouseEvent): string | undefined => {
  const row = target instanceof Element ? target.closest<HTMLElement>("[data-gid]") : null;
  return row?.dataset.gid;
};

/** Chats and people that match the search text. The list is controlled from the search field. */
function MenuSearchList({
  search,
  filter = "",
  activeChatOnClick = true,
  onOpenFirst,
  className,
  children,
  ...rest
}: MenuSearchListProps) {
  const [lang] = useLang();
  const found = useSearch(search, filter);
  const { question, chats, isLoading } = found;
  const [chosen, setChosen] = useState<{ chats: Found["chats"]; gid: string }>();
  const shown = (!isLoading && chats?.slice(0, MAX_SHOWN)) || [];
  /** Select the first result of a new list. */
  const chosenPlace =
    chosen?.chats === chats ? shown.findIndex(({ gid }) => gid === chosen?.gid) : 0;
  const current = shown[Math.max(0, chosenPlace)]?.gid;
  const choose = (gid: string | undefined): void => {
    if (gid && gid !== current) setChosen({ chats, gid });
  };
  const open = (gid: string | undefined, text?: string): boolean => {
    if (!gid || !activeChatOnClick) return false;
    // Leave the search field first, because a chat doesn't take the focus from it.
    leaveSearch();
    openChatToWrite(gid, { autoScrollBehavior: "always,start" }, text);
    return true;
  };
  const isAnswered = !isLoading && (question === search || isTooShort(search));
  const pressKey = useEffectEvent((key: "up" | "down" | "enter"): false => {
    const place = shown.findIndex(({ gid }) => gid === current);
    if (key === "enter") {
      // Ignore Enter if the text has changed since the search.
      if (isAnswered && (readTyped() ?? search) === search) open(current);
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
      }),
    [],
  );
  const openFirst = useEffectEvent(() => {
    const typed = readTyped() ?? search;
    // Whoever hasn't waited for the results has begun the message in the search field.
    if (typed.startsWith(search)) open(current, typed.slice(search.length));
    onOpenFirst?.();
  });
  const opensFirst = onOpenFirst !== undefined;
  useEffect(() => {
    if (opensFirst && isAnswered) openFirst();
  }, [opensFirst, isAnswered]);
  useEffect(() => {
    if (current) scrollIntoView(document.getElementById(rowIdOf(current)), { behavior: "smooth" });
  }, [current]);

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
        // Prevent the row from taking the focus, which stays in the field or moves to the opened
        // chat.
        if (event.button !== 0 || open(gidAt(event))) event.preventDefault();
      }}
      onContextMenu={(event) => {
        const chat = gidAt(event);
        if (chat) showContextMenu("chat.menu", { event, chat, menuType: filter, viewType: "" });
      }}
    >
      <Heading type="div" title={describeResult(lang, search, found)} role="status" />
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

export default replaceable("views/chats/MenuSearchList", MenuSearchList);
