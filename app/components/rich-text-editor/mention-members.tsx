/** The list of people for a mention. The editor keeps the focus and passes its keys to the list. */
import {
  type MouseEvent,
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import Avatar from "@/components/avatar";
import ListItem from "@/components/list-item";
import { lang } from "@/core/lang";
import {
  describeMention,
  EVERYONE_ID,
  getMentionSource,
  type Mentionable,
  type MentionChat,
} from "./mention-source";

export interface MentionPanelHandle {
  /** Returns whether the list has handled the key. */
  onKeyDown(props: { readonly event: KeyboardEvent }): boolean;
}

export interface MentionSuggestionPanelProps {
  chat: MentionChat;
  /** The text after the "@". */
  query: string;
  items: readonly Mentionable[];
  /** Replaces the "@" and the query with a mention. */
  command: (mention: { readonly id: string; readonly label: string }) => void;
  /** Deletes the "@" and the query. */
  clear: () => void;
  /**
   * Receives the element ids of the list and its highlighted row, for the field's ARIA attributes.
   */
  onHighlight?: (listId: string | null, rowId: string | null) => void;
  ref?: Ref<MentionPanelHandle>;
}

/** Other combinations with Tab aren't handled. */
const isPlainTab = ({ key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  key === "Tab" && !(shiftKey || ctrlKey || altKey || metaKey);

const keepFocus = (event: MouseEvent): void => event.preventDefault();

function PersonAvatar({ person }: { person: Mentionable }) {
  if (person.id === EVERYONE_ID) {
    return <Avatar className="-rounded-full mention-everyone" size={24} label="@" aria-hidden />;
  }
  const MemberAvatar = getMentionSource()?.Avatar;
  return MemberAvatar ? <MemberAvatar memberID={person.id} showStatusDot /> : null;
}

export default function MentionSuggestionPanel({
  chat,
  query,
  items,
  command,
  clear,
  onHighlight,
  ref,
}: MentionSuggestionPanelProps) {
  const listId = useId();
  const [highlight, setHighlight] = useState({ query, id: 0 });
  const listRef = useRef<HTMLDivElement>(null);
  // The selected person stays highlighted when more people are found for the same query.
  const selected = highlight.query === query ? highlight.id : 0;
  const index = Math.max(
    0,
    items.findIndex(({ id }) => id === selected),
  );
  const rowId = items.length > 0 ? `${listId}-${index}` : null;

  const choose = (person: Mentionable | undefined): void => {
    if (person) command(describeMention(person));
  };
  const move = (step: number): void => {
    const id = items[(index + step + items.length) % items.length]?.id ?? 0;
    setHighlight({ query, id });
  };

  useImperativeHandle(ref, () => ({
    onKeyDown({ event }) {
      if (items.length === 0) return false;
      if (event.key === "ArrowUp") move(-1);
      else if (event.key === "ArrowDown") move(1);
      else if (event.key === "Enter" || isPlainTab(event)) choose(items[index]);
      else return false;
      return true;
    },
  }));
  useLayoutEffect(() => {
    listRef.current?.children[index]?.scrollIntoView({ block: "nearest" });
  }, [index]);
  useEffect(() => onHighlight?.(rowId && listId, rowId), [onHighlight, listId, rowId]);

  if (items.length === 0) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the focus where it is.
    <div className="app-mention-suggest-panel" onMouseDown={keepFocus}>
      {chat.isGroupOrSystem && (
        <div className="heading">
          <span className="title">{lang.string("chat.group.members")}</span>
          <a
            href={`krt://showChatMentionsDialog/${chat.gid}`}
            tabIndex={-1}
            onClick={() => clear()}
          >
            {lang.string("common.more")}
          </a>
        </div>
      )}
      <div ref={listRef} id={listId} role="listbox" aria-label={lang.string("chat.group.members")}>
        {items.map((person, row) => (
          <ListItem
            key={person.id}
            id={`${listId}-${row}`}
            role="option"
            tabIndex={-1}
            aria-selected={row === index}
            className={`suggestion-item-${row} ${row === index ? "primary" : ""}`}
            avatar={<PersonAvatar person={person} />}
            title={person.displayName}
            onClick={() => choose(person)}
          />
        ))}
      </div>
    </div>
  );
}
