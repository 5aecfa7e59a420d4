import { type HTMLAttributes, type KeyboardEvent, type MouseEvent, useRef, useState } from "react";
import Button from "@/components/button";
import { useTimer } from "@/components/hooks/use-timer";
import { isComposing } from "@/components/keys";
import replaceable from "@/components/replaceable";
import SearchControl, { type SearchControlHandle } from "@/components/search-control";
import { showContextMenu } from "@/core/context-menu";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { classes } from "@/utils/html-helper";
import MenuList from "@/views/chats/menu-list";
import { SEARCH_INPUT, SEARCH_SCOPE } from "@/views/chats/menu-search-list";
import { showLate } from "@/views/common/show-late";
import useCurrentUser from "@/views/common/use-current-user";
import useLang from "@/views/common/use-lang";
import "./menu.css";

export interface MenuProps extends HTMLAttributes<HTMLDivElement> {
  filterType: string;
  activeChatId?: string | null | undefined;
}

const SEARCH_DELAY = 500;
/** Time in milliseconds before the results are hidden, so that a click on one is still handled. */
const LEAVE_DELAY = 200;

/** Column with the search field, the list type and the chat list. */
function Menu({ filterType, activeChatId, className, children, ...rest }: MenuProps) {
  const [lang] = useLang();
  const [user] = useCurrentUser();
  const [search, setSearch] = useState("");
  const [isSearching, setIsSearching] = useState(false);
  /** Text for which Enter was pressed. What follows it in the field is the beginning of a message. */
  const [entered, setEntered] = useState("");
  /** A chat that opened in the middle of a word would break it. */
  const [isInWord, setIsInWord] = useState(false);
  const box = useRef<SearchControlHandle>(null);
  const leaving = useTimer();

  const followFocus = (hasFocus: boolean): void => {
    leaving.stop();
    if (hasFocus) setIsSearching(true);
    else {
      setEntered("");
      leaving.start(() => {
        setIsSearching(false);
        // Reset the text here, because the field reports the change too late if the user returns
        // immediately.
        setSearch("");
        box.current?.handleOnClearBtnClick(false);
      }, LEAVE_DELAY);
    }
  };
  /** Enter searches without the delay. Escape returns to the send box. */
  const handleKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    const { key, currentTarget: field } = event;
    if (isComposing(event)) return;
    if (key === "Escape") {
      // Otherwise, it would also close a notice that is shown.
      event.preventDefault();
      field.blur();
      sendContentToChat("");
    }
    if (key !== "Enter") return;
    const { value } = field;
    setSearch(value);
    if (!entered || !value.startsWith(entered)) setEntered(value);
  };
  const chooseType = (event: MouseEvent<HTMLElement>): void => {
    const triggerElement = event.currentTarget;
    const position = { direction: "below-left", triggerElement };
    const options = { preventDefault: true, stopPropagation: true, position };
    showContextMenu("chats.menu", {
      event,
      activeChatId: activeChatId ?? null,
      filterType,
      options,
    });
  };
  const add = (event: MouseEvent<HTMLElement>): void => {
    if (user?.conference || filterType === "groups") {
      showContextMenu("menu.add", { event, filterType });
    } else showLate(import("@/views/chats/chat-create-dialog"));
  };
  return (
    <div {...rest} className={classes("app-chats-menu single column", className)}>
      <div
        className="app-chats-menu-search user-app-dragable"
        onCompositionStart={() => setIsInWord(true)}
        onCompositionEnd={() => setIsInWord(false)}
      >
        <SearchControl
          ref={box}
          name={SEARCH_INPUT}
          placeholder={lang.string("common.search")}
          hotkeyScope={SEARCH_SCOPE}
          changeDelay={SEARCH_DELAY}
          onSearchChange={(text) => {
            setSearch(text);
            if (!text.startsWith(entered)) setEntered("");
          }}
          onFocusChange={followFocus}
          inputProps={{ onKeyDown: handleKey }}
        />
      </div>
      <div className="app-chats-menu-heading">
        <Button
          className="plain"
          icon="chevron-down"
          iconPosition="right"
          label={lang.string(`chat.menu.${filterType}`)}
          aria-haspopup="menu"
          onClick={chooseType}
        />
        <Button
          className="btn-icon small hint--bottom-left"
          icon="mdi-plus"
          aria-haspopup="menu"
          aria-label={lang.string("chats.create.label")}
          data-hint={lang.string("chats.create.label")}
          onClick={add}
        />
      </div>
      <MenuList
        id="appChatsMenuList"
        className="-flex-auto"
        search={isSearching ? entered || search : undefined}
        onOpenFirst={entered && !isInWord ? () => setEntered("") : undefined}
        filter={filterType}
        activeChatId={activeChatId}
      />
      {children}
    </div>
  );
}

export default replaceable("views/chats/Menu", Menu);
