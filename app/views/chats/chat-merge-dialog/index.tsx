import { createRef } from "react";
import type { LayerCallback } from "@/components/display";
import { disableModalAction, showModal } from "@/components/modal";
import type { RawValues } from "@/core/db/entity";
import type { Chat } from "@/core/im/chat";
import { setActiveChat } from "@/core/im/chat-active-state";
import { chatsStore, createChat } from "@/core/im/chats-store";
import { mergeChat } from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import { perform } from "@/core/server/perform";
import ChatMergeContent, { type ChatMergeContentHandle } from "@/views/chats/chat-merge-content";

const ID = "app-chat-merge-dialog";

/**
 * Lets the owner of a group merge it into another one.
 *
 * @param candidates groups to choose from, including this one. The user doesn't have to be a
 * member. By default, the user's own groups are offered and the target is opened after the merge
 */
export function showChatMergeDialog(
  gid: string,
  name?: string,
  onShown?: LayerCallback | null,
  candidates: readonly RawValues[] = [],
): ReturnType<typeof showModal> {
  const groups = candidates.map(createChat);
  const others = groups.filter((chat) => chat.gid !== gid);
  const find = (wanted: string): Chat | null | undefined =>
    groups.find((chat) => chat.gid === wanted) ?? chatsStore.getChat(wanted);
  const form = createRef<ChatMergeContentHandle>();

  async function merge(): Promise<boolean> {
    const source = find(gid);
    const target = find(form.current?.getMergeToChatGid() ?? "");
    if (!source || !target) return false;
    await mergeChat(source, target);
    if (others.length === 0) setActiveChat(target.gid);
    return true;
  }
  return showModal(
    {
      id: ID,
      className: ID,
      title: lang.string("chat.group.merge"),
      style: { width: 520 },
      content: (
        <ChatMergeContent
          ref={form}
          chatName={name}
          chatGid={gid}
          chatGroups={others}
          disableConfirmBtn={(isDisabled) => disableModalAction(ID, "submit", isDisabled)}
        />
      ),
      actions: [{ type: "submit", disabled: true }, { type: "cancel" }],
      // Keep the dialog open until the server has merged the groups.
      onSubmit: async () => (await perform(merge)) === true,
    },
    onShown,
  );
}

export default { show: showChatMergeDialog };
