/** Forwards one or several messages or a text to other chats. */
import type { LayerCallback } from "@/components/display";
import { showMessager, showToast } from "@/components/messager";
import type { CommandContext } from "@/core/commander";
import { Chat } from "@/core/im/chat";
import { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { createTextChatMessage } from "@/core/im/im-server/message-builders";
import { type ShareableContent, shareToChats } from "@/core/im/im-server/share-messages";
import { lang } from "@/core/lang";
import { isUserOnline } from "@/core/profile";
import { perform } from "@/core/server/perform";
import { isRecord } from "@/utils/is-record";
import { showChatsSelectDialog } from "@/views/chats/chats-select-dialog";
import { listSendTargets } from "@/views/chats/send-targets";
import { showSelectDialogWithPreview } from "@/views/common/select-dialog";

export type Shareable = ShareableContent | readonly ShareableContent[];
type TakeChats = (chats: readonly Chat[] | undefined) => unknown;

/** Part of the language keys and toast ids of the two dialogs. */
type Way = "share" | "send";

/** Sends the content to the chats, and shows how many have received it or are still waiting. */
async function pass(
  content: Shareable,
  chats: readonly Chat[],
  way: Way,
): Promise<readonly ShareableContent[]> {
  if (!isUserOnline()) {
    // Otherwise, each chat would show failed messages.
    showToast(lang.string("chat.message.cannotSendOnOffline"), { type: "danger" });
    return [];
  }
  const result = await shareToChats(content, chats, `chat.${way}.sending`);
  const { length: failed } = result.failed;
  const { length: reached } = result.chats;
  const options = { id: `messager-chat-${way}-message`, backdrop: false } as const;
  if (failed > 0) {
    showMessager(lang.format("chat.share.sendFail", failed), { ...options, type: "danger" });
  } else if (reached > 0) {
    const text = lang.format(`chat.${way}.sendSuccess`, reached);
    showMessager(text, { ...options, type: "success", autoHide: 3000 });
  }
  return result.shared;
}

/**
 * Lets the user select chats and sends the content to them. If `content` is a function, it is
 * called with the chats and nothing is sent.
 *
 * @returns the sent content or the selected chats
 */
export const showChatShareDialog = (
  content: Shareable | TakeChats,
  onShown?: LayerCallback | null,
): Promise<readonly ShareableContent[] | readonly Chat[] | undefined> =>
  perform(async () => {
    const selectTip = lang.string("chat.share.selectChats");
    const gids = await showChatsSelectDialog({ selectTip }, onShown);
    const chats =
      gids.length > 0 ? chatsStore.getChats(gids).flatMap((chat) => chat ?? []) : undefined;
    if (typeof content === "function") {
      content(chats);
      return chats;
    }
    return chats && pass(content, chats, "share");
  });

/** Like `showChatShareDialog`, but shows the message above the list of chats. */
export const showChatSendDialog = (
  { options }: CommandContext,
  onShown?: LayerCallback | null,
): Promise<void> =>
  perform(async () => {
    const given = isRecord(options) ? options.message : null;
    const message =
      typeof given === "string" && given ? createTextChatMessage(given, { gid: "" }) : given;
    if (!(message instanceof ChatMessage)) return;
    const labels = { primaryBtnText: lang.string("chat.sendMessage") };
    const chosen = await showSelectDialogWithPreview(listSendTargets(), message, labels, onShown);
    const chats = chosen?.filter((entry) => entry instanceof Chat) ?? [];
    if (chats.length > 0) await pass(message, chats, "send");
  }).then(() => {});

export default { show: showChatShareDialog, showChatSendDialog };
