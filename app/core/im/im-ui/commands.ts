/** Commands for links, shortcuts, other modules and extensions. */
import { showAlert, showConfirm } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import { type CommandContext, registerCommand } from "@/core/commander";
import { events } from "@/core/events";
import { setActiveChat } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { joinOrExitChat } from "@/core/im/im-server/chat-operations";
import {
  type FileBroadcast,
  sendFileBroadcastChatMessage,
} from "@/core/im/im-server/file-messages";
import {
  EVENT_SUGGEST_IMAGE,
  mentionMemberInSendbox,
  type SendBoxOptions,
  sendContentToChat,
} from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";
import platform from "@/platform";
import { isRecord } from "@/utils/is-record";
import { canCaptureScreen, captureAndCutScreenImage } from "./capture-to-chat";
import { showChatMessage, showMessageInList } from "./show-message";

type Members = Parameters<typeof mentionMemberInSendbox>[0];

declare module "@/core/commander" {
  interface CommandMap {
    /** The options can also be the first argument and contain the content. */
    sendContentToChat: [content: unknown, options?: SendBoxOptions];
    sendContentToServerBySendbox: [content: unknown, options?: SendBoxOptions];
    mentionMemberInSendbox: [ids: Members | SendBoxOptions, target?: string | SendBoxOptions];
    confirmJoinPublicChat: [gid: string];
    showMessageInList: [gid: string, messageID: number | string, maxPages?: number | string];
    showChatMessage: [gid: string, messageID: number | string, maxPages?: number | string];
    "shortcut.captureScreenHotkey": [];
    suggestClipboardImage: [];
    sendFileBroadcastChatMessage: [notice: FileBroadcast];
  }
}

const isOptions = (value: unknown): value is SendBoxOptions =>
  isRecord(value) && !(value instanceof Blob);

/**
 * Inserts content into a send box. Untrusted links can only insert text into the visible send box.
 * They can't send it or delete existing text.
 */
function fillSendBox(
  { options: given, fromContent }: CommandContext,
  content: unknown,
  forced: SendBoxOptions = {},
): void {
  const options = isOptions(given) ? given : {};
  const filled = (isOptions(content) ? undefined : content) || options.content;
  if (!fromContent) sendContentToChat(filled, { ...options, ...forced });
  else if (typeof filled === "string") {
    const { type } = options;
    const isKnown = type === "emoji" || type === "mention";
    sendContentToChat(filled, isKnown ? { type } : {});
  }
}

/** Opens a chat. If it is a public group that the user isn't in, asks whether to join it. */
async function confirmJoinPublicChat(gid: string): Promise<void> {
  const held = chatsStore.getChat(gid);
  if (held && !held.isDeleted) {
    setActiveChat(gid);
    return;
  }
  if (held?.isArchived) {
    showAlert(lang.string("chats.cannotJoinArchivedChat"));
    return;
  }
  try {
    const chat = await chatsStore.fetchPublicChat(gid);
    if (!chat) {
      showAlert(lang.string("chats.joinedChatNotFound"));
      return;
    }
    const question = lang.format("chats.confirmToJoinPublicChat", chat.name);
    const actions = confirmWith(lang.string("chat.create.join"));
    if (!(await showConfirm(question, { actions }))) return;
    await joinOrExitChat(chat);
    setActiveChat(gid);
  } catch (error) {
    showAlert(lang.error(error));
  }
}

const toPages = (pages: unknown): number | undefined =>
  pages === undefined || pages === "" || typeof pages === "object" ? undefined : Number(pages);

/** Suggests a picture that was copied since the last check of the clipboard. */
function suggestClipboardImage(): void {
  const image = getAllUserConfig()?.listenClipboardImage && platform.call("clipboard.getNewImage");
  if (image) events.emit(EVENT_SUGGEST_IMAGE, image);
}

export function registerIMCommands(): void {
  registerCommand("sendContentToChat", (context, content) => fillSendBox(context, content), null, {
    apiLevel: 2,
    fromContent: true,
  });
  registerCommand(
    "sendContentToServerBySendbox",
    (context, content) => fillSendBox(context, content, { send: true, clear: true }),
    null,
    { apiLevel: 7, fromContent: true },
  );
  registerCommand(
    "mentionMemberInSendbox",
    ({ options, fromContent }, ids, gid) => {
      const { content, cgid } = isOptions(options) ? options : {};
      const members = (isOptions(ids) ? undefined : ids) || content;
      const target = typeof gid === "string" && gid ? gid : cgid;
      mentionMemberInSendbox(
        members as Parameters<typeof mentionMemberInSendbox>[0],
        fromContent ? undefined : target,
      );
    },
    null,
    { apiLevel: 2, fromContent: true },
  );
  registerCommand("confirmJoinPublicChat", (_context, gid) => confirmJoinPublicChat(gid), null, {
    apiLevel: 4,
    fromContent: true,
  });
  registerCommand(
    "showMessageInList",
    (_context, gid, id, pages) => showMessageInList(gid, Number(id), toPages(pages)),
    null,
    { apiLevel: 4 },
  );
  registerCommand(
    "showChatMessage",
    (_context, gid, id, pages) => showChatMessage(gid, Number(id), toPages(pages)),
    null,
    { apiLevel: 4, fromContent: true },
  );
  if (canCaptureScreen()) {
    registerCommand(
      "shortcut.captureScreenHotkey",
      () => captureAndCutScreenImage(false, false, false),
      null,
      { apiLevel: 2 },
    );
  }
  if (platform.has("clipboard.getNewImage")) {
    registerCommand("suggestClipboardImage", suggestClipboardImage);
  }
  registerCommand(
    "sendFileBroadcastChatMessage",
    (_context, notice) => sendFileBroadcastChatMessage(notice),
    null,
    { apiLevel: 2 },
  );
}
