import { type HTMLAttributes, type MouseEvent, memo, useEffect, useMemo, useState } from "react";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import SearchControl from "@/components/search-control";
import { showContextMenu } from "@/core/context-menu";
import type { FileData } from "@/core/files/file-data";
import { rankFiles } from "@/core/files/files-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { showChatMessage } from "@/core/im/im-ui/show-message";
import { perform } from "@/core/server/perform";
import { classes } from "@/utils/html-helper";
import { toSearchWords } from "@/utils/search-text";
import useLang from "@/views/common/use-lang";
import FileList from "@/views/files/file-list";
import useChatFiles from "@/views/files/use-chat-files";

export interface ChatSidebarFilesProps extends HTMLAttributes<HTMLDivElement> {
  cgid: string;
}

const SEARCH_DELAY = 1000;
const INFOS = ["size", "sender", "date"] as const;
/** Controls in a row that handle their own clicks. */
const CONTROLS = ".app-file-actions, a";
const NOT_HERE = ["message-unpin", "message-pin", "message-reply"];

/** Highlights the file whose menu is open, until the next click. */
function useMarkedFile(): readonly [gid: string | undefined, mark: (gid: string) => void] {
  const [marked, setMarked] = useState<string>();
  useEffect(() => {
    if (marked === undefined) return undefined;
    const clear = (): void => setMarked(undefined);
    document.addEventListener("click", clear, true);
    return () => document.removeEventListener("click", clear, true);
  }, [marked]);
  return [marked, setMarked];
}

/** Searchable list of the files in a chat, with links to their messages. */
function ChatSidebarFiles({ cgid, className, children, ...rest }: ChatSidebarFilesProps) {
  const [lang] = useLang();
  const files = useChatFiles(cgid);
  const [search, setSearch] = useState("");
  const [marked, mark] = useMarkedFile();
  const found = useMemo(() => {
    const words = toSearchWords(search);
    return words.length > 0 ? rankFiles(files, words) : files;
  }, [files, search]);

  const open = ({ messageID }: FileData, { target }: MouseEvent): void => {
    if (messageID === undefined || (target instanceof Element && target.closest(CONTROLS))) return;
    void perform(() => showChatMessage(cgid, messageID));
  };
  const openMenu = async (event: MouseEvent<HTMLElement>): Promise<void> => {
    const row = event.target instanceof Element && event.target.closest<HTMLElement>("[data-file]");
    const file = row && found.find(({ gid }) => gid === row.dataset.file);
    if (!file || file.messageID === undefined) return;
    event.preventDefault();
    const message = await chatMessagesStore.asyncGetMessage(cgid, file.messageID, "id");
    if (!message) return;
    mark(file.gid);
    showContextMenu("message", { event, message, options: { exclude: NOT_HERE } });
  };
  return (
    <div {...rest} className={classes("app-chat-sidebar-files column", className)}>
      {files.length > 0 && (
        <SearchControl
          placeholder={lang.string("common.search")}
          changeDelay={SEARCH_DELAY}
          onSearchChange={setSearch}
        />
      )}
      {found.length > 0 ? (
        <FileList
          className="scrollbar-hover -flex-auto"
          files={found}
          compact
          multiLines
          showDate
          showSender
          infos={INFOS}
          itemProps={(file, props) => ({
            ...props,
            className: classes({ selected: file.gid === marked }),
          })}
          onClickItem={open}
          onContextMenu={(event) => void perform(() => openMenu(event))}
        />
      ) : (
        <div className="note -flex-auto">
          <Icon name="file-outline" />
          {lang.string(
            files.length > 0 ? "common.files.findCount.none" : "chat.sidebar.tab.files.noFilesHere",
          )}
        </div>
      )}
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatSidebarFiles", memo(ChatSidebarFiles));
