/** Shows the mention list after an "@" in the editor. */
import { shift } from "@floating-ui/react";
import type { MentionNodeAttrs } from "@tiptap/extension-mention";
import { PluginKey } from "@tiptap/pm/state";
import { exitSuggestion, type SuggestionOptions, type SuggestionProps } from "@tiptap/suggestion";
import { createRef } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { lang } from "@/core/lang";
import { REGEXP_AT } from "@/utils/string-helper";
import MentionSuggestionPanel, { type MentionPanelHandle } from "./mention-members";
import {
  EVERYONE_ID,
  getMentionSource,
  type Mentionable,
  type MentionChat,
} from "./mention-source";

export interface MentionSuggestionOptions {
  /** A getter, because the record can change while the user is typing. */
  readonly chat: MentionChat;
  /** Maximum number of members in the list. */
  readonly limit?: number | undefined;
}

type Props = SuggestionProps<Mentionable, MentionNodeAttrs>;

const MENTION = new PluginKey("mention");
/** The typed name before the caret. */
const TYPED = new RegExp(`${REGEXP_AT}([^\\s@＠]*)$`);

const everyone = (): Mentionable => ({
  id: EVERYONE_ID,
  displayName: lang.string("chat.message.atAll"),
});

function createPopup(options: MentionSuggestionOptions, props: Props) {
  const element = document.createElement("div");
  element.className = "white mention-popup";
  const root = createRoot(element);
  const panel = createRef<MentionPanelHandle>();
  const field = props.editor.view.dom;

  const tellScreenReader = (listId: string | null, rowId: string | null): void => {
    for (const [name, id] of [
      ["aria-controls", listId],
      ["aria-activedescendant", rowId],
    ] as const) {
      if (id) field.setAttribute(name, id);
      else field.removeAttribute(name);
    }
  };
  const draw = ({ editor, command, range, query }: Props, items: readonly Mentionable[]): void =>
    flushSync(() =>
      root.render(
        <MentionSuggestionPanel
          ref={panel}
          chat={options.chat}
          query={query}
          items={items}
          command={command}
          clear={() => editor.commands.deleteRange(range)}
          onHighlight={tellScreenReader}
        />,
      ),
    );
  /** Closes the list when another element gets the focus, but not when the window loses it. */
  const leave = (): void => {
    if (document.activeElement !== field) exitSuggestion(props.editor.view, MENTION);
  };
  field.addEventListener("blur", leave);
  const unmount = props.mount(element);
  return {
    draw,
    handleKey: (event: KeyboardEvent): boolean => panel.current?.onKeyDown({ event }) ?? false,
    remove(): void {
      field.removeEventListener("blur", leave);
      unmount();
      tellScreenReader(null, null);
      // Delayed, because the event that closed the list may still be in progress.
      setTimeout(() => root.unmount());
    },
  };
}

/** Creates the mention source for one chat. */
export default function createMentionSuggestion(
  options: MentionSuggestionOptions,
): Omit<SuggestionOptions<Mentionable, MentionNodeAttrs>, "editor"> {
  let popup: ReturnType<typeof createPopup> | undefined;
  let shown: readonly Mentionable[] = [];

  const listRecent = (): readonly Mentionable[] => {
    const recent = getMentionSource()?.getRecent(options.chat, options.limit) ?? [];
    return options.chat.isGroupOrSystem ? [everyone(), ...recent] : recent;
  };

  /** Filters the listed people by the new query. */
  const narrow = (query: string): readonly Mentionable[] => {
    const source = getMentionSource();
    return shown.filter((person) => person.id !== EVERYONE_ID && source?.matches(person, query));
  };

  async function findPeople(query: string): Promise<readonly Mentionable[]> {
    const source = getMentionSource();
    const { chat, limit } = options;
    if (!source) return [];
    if (!query) {
      await source.loadRecent(chat, limit);
      return listRecent();
    }
    try {
      return await source.search(query, { ...(limit && { limit }), chat: chat.gid });
    } catch (error) {
      console.warn("The members for a mention could not be searched.", error);
      return narrow(query);
    }
  }

  return {
    pluginKey: MENTION,
    findSuggestionMatch({ $position: { nodeBefore, pos } }) {
      const [text, query = ""] = TYPED.exec(nodeBefore?.text ?? "") ?? [];
      return text ? { range: { from: pos - text.length, to: pos }, query, text } : null;
    },
    placement: "top-start",
    floatingUi: { strategy: "fixed", middleware: [shift({ padding: 8 })] },
    shouldShow: () => getMentionSource() !== undefined,
    // The editor ignores results of outdated queries.
    items: async ({ query }) => [...(await findPeople(query))],
    render: () => ({
      onStart(props) {
        popup = createPopup(options, props);
      },
      onUpdate(props) {
        // While a request is running, only people who match the new query can be selected.
        const known = props.query ? narrow(props.query) : listRecent();
        shown = props.loading ? known : props.items;
        popup?.draw(props, shown);
      },
      onKeyDown: ({ event }) => popup?.handleKey(event) ?? false,
      onExit() {
        popup?.remove();
        popup = undefined;
        shown = [];
      },
    }),
  };
}
