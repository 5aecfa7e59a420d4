/** Passes on what exists already: a message, several, or a text. */
import type { LayerCallback } from "@/components/display";
import { showMessager } from "@/components/messager";
import type { CommandContext } from "@/core/commander";
import { Chat } from "@/core/im/chat";
import { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { createTextChatMessage } from "@/core/im/im-server/message-builders";
import { type ShareableContent, shareToChats } from "@/core/im/im-server/share-messages";
import { perform } from "@/core/im/im-ui/menu-helper";
import { lang } from "@/core/lang";
import { isUserOnline } from "@/core/profile";
import { isRecord } from "@/utils/is-record";
import { showSelectDialogWithPreview } from "@/views/common/select-dialog";
import { showChatsSelectDialog } from "./chats-select-dialog";
import { listSendTargets } from "./send-targets";

export type Shareable = ShareableContent | readonly ShareableContent[];
type TakeChats = (chats: readonly Chat[] | undefined) => unknown;

/** How the two dialogs are called in the texts and in the ids of their toasts. */
type Way = "share" | "send";

/** Says how many chats have got it, or how many wait for the rest. */
async function pass(
  content: Shareable,
  chats: readonly Chat[],
  way: Way,
): Promise<readonly ShareableContent[]> {
  if (!isUserOnline()) {
    // Else each chat would get copies that have failed.
    showMessager(lang.string("chat.message.cannotSendOnOffline"), { type: "danger" });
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
 * Lets the user choose the chats that get something. A function gets the chats instead, and nothing is
 * sent.
 *
 * @returns what was sent, or the chats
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

/** The same for a message that is shown above the choice. */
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
