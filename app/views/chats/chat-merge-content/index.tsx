import { type Ref, useEffect, useImperativeHandle, useState } from "react";
import { SearchBox } from "@/components/search-box";
import type { Chat } from "@/core/im/chat";
import { chatsStore } from "@/core/im/chats-store";
import { getShortTextOfDate } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import useLang from "@/views/common/use-lang";
import "./chat-merge-content.css";

export interface ChatMergeContentHandle {
  /** Returns an empty text if no group is selected. */
  getMergeToChatGid(): string;
}

export interface ChatMergeContentProps {
  chatName?: string | undefined;
  chatGid: string;
  /** Groups to choose from. Defaults to the groups that the user owns. */
  chatGroups?: readonly Chat[];
  disableConfirmBtn: (isDisabled: boolean) => void;
  ref?: Ref<ChatMergeContentHandle>;
}

function listOwnGroups(except: string): readonly Chat[] {
  const user = getCurrentUser();
  if (!user) return [];
  const isOpen = ({ isDismissed, isMerged, isArchived }: Chat): boolean =>
    !isDismissed && !isMerged && !isArchived;
  return chatsStore.queryChats(
    (chat) => chat.isGroup && isOpen(chat) && chat.isOwner(user) && chat.gid !== except,
    { sortRules: "recentFirst" },
  );
}

/** Form for choosing the group into which another one is merged. */
export default function ChatMergeContent({
  chatName,
  chatGid,
  chatGroups = [],
  disableConfirmBtn,
  ref,
}: ChatMergeContentProps) {
  const [lang] = useLang();
  const [target, setTarget] = useState("");
  const [options] = useState(() =>
    (chatGroups.length > 0 ? chatGroups : listOwnGroups(chatGid)).map((chat) => ({
      label: chat.name ?? "",
      value: chat.gid,
      detail: getShortTextOfDate(chat.lastActiveTime),
    })),
  );
  useImperativeHandle(ref, () => ({ getMergeToChatGid: () => target }));
  useEffect(() => disableConfirmBtn(target === ""), [disableConfirmBtn, target]);
  // The position of the name depends on the language.
  const [before, after] = lang.string("chat.group.mergeTo").split("{0}");
  return (
    <div className="app-chat-merge">
      <p className="text-gray">
        {before}
        <span className="text-primary">{chatName}</span>
        {after}
      </p>
      <SearchBox
        options={options}
        placeholder={lang.string("chat.merge.search")}
        onChange={(gid) => setTarget(gid ?? "")}
      />
      <p className="text-danger">{lang.string("chat.group.mergeTips")}</p>
    </div>
  );
}
