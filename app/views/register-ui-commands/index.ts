/**
 * Registers commands for dialogs, toasts and menus, for links, extensions and modules that don't
 * import views.
 */
import type { ReactNode } from "react";
import {
  type ContextMenuEntry,
  type ContextMenuOptions,
  type ContextMenuPosition,
  showContextMenu,
} from "@/components/context-menu";
import { displayHide, type LayerCallback } from "@/components/display";
import type { PickerEmoji } from "@/components/emoji-picker/emoji-data";
import type { MediaPreviewProps } from "@/components/media-preview";
import { type MessagerOptions, showMessager } from "@/components/messager";
import {
  type ModalOptions,
  type PromptOptions,
  setLangObj,
  showAlert,
  showConfirm,
  showModal,
  showPrompt,
} from "@/components/modal";
import type { PopoverPosition } from "@/components/popover";
import { registerPictureOpener } from "@/components/rich-text-editor/picture-opener";
import {
  type CommandArgs,
  type CommandContext,
  type CommandHandler,
  type CommandName,
  type CommandOptions,
  executeCommand,
  registerCommand,
} from "@/core/commander";
import type { FileData } from "@/core/files/file-data";
import { Chat, toIds } from "@/core/im/chat";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { type Lang, lang } from "@/core/lang";
import { perform } from "@/core/server/perform";
import type { Todo } from "@/core/todo";
import { getExt } from "@/exts/exts";
import type { DisplaySource } from "@/platform/desktop/display-media";
import { leadsToOtherMachine } from "@/utils/foreign-address";
import { isRecord } from "@/utils/is-record";
import type { Committers } from "@/views/chats/chat-committers-setting";
import "@/views/common/member-profile-menu";
import { initUpdateView } from "@/views/common/update-view";

/** One id, several ids, or several ids in one text. */
type Ids = number | string | readonly (number | string)[];

declare module "@/core/commander" {
  /** Callbacks are called when the dialog, toast or popover is shown. */
  interface CommandMap {
    showChatSendCodeDialog: [chat?: Chat | string];
    showMessager: [message: ReactNode, optionsOrCallback?: MessagerOptions | LayerCallback];
    showAlert: [content: ModalOptions["content"], optionsOrCallback?: ModalOptions | LayerCallback];
    showConfirm: [
      content: ModalOptions["content"],
      optionsOrCallback?: ModalOptions | LayerCallback,
    ];
    showPrompt: [
      title: ReactNode,
      value?: string,
      optionsOrCallback?: PromptOptions | LayerCallback,
    ];
    showModal: [optionsOrCallback?: ModalOptions | LayerCallback, options?: ModalOptions];
    showTodoEditDialog: [todo?: Todo | null, callback?: LayerCallback];
    showEmojiPopover: [
      position: PopoverPosition,
      select: (emoji: PickerEmoji) => unknown,
      callback?: LayerCallback,
    ];
    /** The form as JSON, and the command to which its values are added. */
    openFormAndSendToServerBySendbox: [form: string, command: string, callback?: LayerCallback];
    showDisplaySourceSelector: [
      sources: readonly DisplaySource[],
      options?: ModalOptions,
      callback?: LayerCallback,
    ];
    showConfirmSendFilesDialog: [
      files: readonly FileData[],
      isSizeLimit?: boolean,
      callback?: LayerCallback,
    ];
    showCreateChatDialog: [selections?: Ids, callback?: LayerCallback];
    showChatCommittersSettingDialog: [
      chat: Chat | string,
      submit?: (chat: Chat, committers: Committers) => unknown,
      callback?: LayerCallback,
    ];
    showChatInviteDialog: [chat: Chat | string, selections?: Ids, excludes?: Ids];
    showChatMentionsDialog: [cgid: string, callback?: LayerCallback];
    showMessageInDialog: [
      message: ChatMessage | number | string,
      cgid?: string | null,
      callback?: LayerCallback,
    ];
    showChatsHistoryWindow: [cgid?: string];
    viewMedia: [media: string | MediaPreviewProps["obtainer"], options?: object];
    viewChatMessageImage: [cgid: string, messageID?: number | string, options?: object];
    contextMenu: [
      position: ContextMenuPosition,
      items: readonly ContextMenuEntry[],
      options?: ContextMenuOptions,
      callback?: () => void,
    ];
    showConfirmCloseWithP2p: [];
    closeDisplay: [id?: string, remove?: boolean];
    closeModal: [id?: string, remove?: boolean];
  }
}

/** Returns a function that registers a command. */
const command =
  <Name extends CommandName>(
    name: Name,
    options: CommandOptions<CommandArgs<Name>>,
    run: CommandHandler<CommandArgs<Name>>,
  ) =>
  (): boolean =>
    registerCommand(name, run, null, options);

const optionsOf = ({ options }: CommandContext): Record<string, unknown> =>
  isRecord(options) ? options : {};

/** Ignores the options of untrusted links, which could replace the picture in another window. */
const windowOptionsOf = (context: CommandContext): Record<string, unknown> =>
  context.fromContent ? {} : optionsOf(context);

/** The last argument is a callback or options. Options were already read by the registry. */
const asCallback = (value: unknown): LayerCallback | null =>
  typeof value === "function" ? (value as LayerCallback) : null;

/** Parses arguments of command lines, which are always texts. */
const readJSON = (value: unknown): unknown =>
  typeof value === "string" && value !== "" ? JSON.parse(value) : value;

function showMenu(context: CommandContext, ...args: readonly unknown[]): void {
  const options = optionsOf(context);
  const [position, items, props] = ["position", "items", "props"].map((name, index) => {
    const given = args[index];
    // The options are also passed as the last argument. They must not be mistaken for a list of
    // items.
    const isOptions = given === context.options && isRecord(given);
    return readJSON(given === undefined || isOptions ? options[name] : given);
  });
  if (!isRecord(position) || !Array.isArray(items)) {
    throw new Error("A menu needs a position and a list of items.");
  }
  const [, , ownProps, callback] = args;
  const shown = [props, ownProps].find(isRecord) ?? {};
  showContextMenu(position, items, shown, () => {
    if (typeof callback === "function") callback();
  });
}

function closeDisplay(context: CommandContext, id?: unknown, remove?: unknown): void {
  const { displayId, removeModal = true } = context;
  const target = (isRecord(id) ? undefined : id) || displayId;
  const isRemoved = String((isRecord(remove) ? undefined : remove) ?? removeModal) !== "false";
  displayHide(typeof target === "string" ? target : undefined, null, isRemoved);
}

/** Returns the given chat, that of the context, or the active one. */
function findChat({ chat: subject }: CommandContext, given: unknown): Chat | null | undefined {
  const chat = given || subject || getActiveChatGid();
  if (chat instanceof Chat) return chat;
  return typeof chat === "string" ? chatsStore.getChat(chat) : null;
}

/** Returns a chat by record or gid. */
const asChat = (given: unknown): Chat | null | undefined =>
  given instanceof Chat ? given : chatsStore.getChat(String(given ?? ""));

/**
 * Commands with `fromContent` can be run by untrusted links. They only show something or need a
 * confirmation by the user.
 */
const commands = [
  command("showChatSendCodeDialog", { apiLevel: 4, fromContent: true }, async (context, given) => {
    const chat = findChat(context, given);
    if (!chat) return;
    const { showChatCodeDialog } = await import("@/views/chats/chat-send-code-dialog");
    showChatCodeDialog(chat);
  }),
  // Not allowed for untrusted links, because the dialog doesn't show the content that would be
  // sent.
  command("showChatShareDialog", { apiLevel: 4 }, async ({ message }, content) => {
    const { showChatShareDialog } = await import("@/views/chats/chat-share-dialog");
    return showChatShareDialog(message instanceof ChatMessage ? message : content);
  }),
  command("showChatSendDialog", { apiLevel: 4, fromContent: true }, async (context) => {
    const { showChatSendDialog } = await import("@/views/chats/chat-share-dialog");
    return showChatSendDialog(context);
  }),
  command("showUpdateGuideDialog", { fromContent: true }, async (_context, callback) => {
    const { showUpdateGuideDialog } = await import("@/views/common/update-guide-dialog");
    return showUpdateGuideDialog(asCallback(callback));
  }),
  command("showMessager", { apiLevel: 5 }, (context, message, callback) =>
    showMessager(message, optionsOf(context), asCallback(callback)),
  ),
  command("showAlert", { apiLevel: 5 }, (context, content, callback) =>
    showAlert(content, optionsOf(context), asCallback(callback)),
  ),
  command("showConfirm", { apiLevel: 5 }, (context, content, callback) =>
    showConfirm(content, optionsOf(context), asCallback(callback)),
  ),
  command("showPrompt", { apiLevel: 5 }, (context, title, value, callback) =>
    showPrompt(
      title,
      typeof value === "string" ? value : "",
      optionsOf(context),
      asCallback(callback),
    ),
  ),
  command("showModal", { apiLevel: 5 }, (context, callback) =>
    showModal(optionsOf(context), asCallback(callback)),
  ),
  command(
    "showTodoEditDialog",
    { apiLevel: 6, fromContent: true },
    async (_context, todo, callback) => {
      const { showTodoEditDialog } = await import("@/views/todo/todo-editor-dialog");
      return showTodoEditDialog(isRecord(todo) ? (todo as Todo) : null, asCallback(callback));
    },
  ),
  command(
    "showMemberProfile",
    { apiLevel: 4, fromContent: true },
    async (context, given, callback) => {
      const { showMemberProfileDialog } = await import("@/views/common/member-profile-dialog");
      const { memberId } = optionsOf(context);
      // The options can be the only argument.
      const first = memberId && given === context.options ? null : given;
      return showMemberProfileDialog(first || context.member || memberId, asCallback(callback));
    },
  ),
  command("showEmojiPopover", { apiLevel: 4 }, async (_context, position, select, callback) => {
    const { showEmojiPopover } = await import("@/views/common/emoji-popover");
    return showEmojiPopover(position, select, asCallback(callback));
  }),
  command("openWebviewDialog", { apiLevel: 5 }, async (context, url, given, callback) => {
    const { showWebviewDialog } = await import("@/views/common/webview-dialog");
    const { url: ownUrl, ...options } = isRecord(given) ? given : optionsOf(context);
    return showWebviewDialog(
      url || String(context.url ?? ownUrl ?? ""),
      options,
      asCallback(callback),
    );
  }),
  command(
    "openFormAndSendToServerBySendbox",
    { apiLevel: 6, fromContent: true },
    async (context, form, line, callback) => {
      const { askForAnswers } = await import("./ask-for-answers");
      askForAnswers(context, form, line, asCallback(callback));
    },
  ),
  command(
    "showHotkeySettingDialog",
    { apiLevel: 6 },
    async (_context, title, value, onChange, callback) => {
      const { showHotkeySettingDialog } = await import("@/views/common/hotkey-setting-dialog");
      return showHotkeySettingDialog(title, value, onChange, asCallback(callback));
    },
  ),
  // Not allowed for untrusted links, because the dialog doesn't show the name of the chat.
  command("showChatInviteDialog", { apiLevel: 4 }, async (_context, chat, selections, excludes) => {
    const { showChatInviteDialog } = await import("@/views/chats/chat-invite-dialog");
    return showChatInviteDialog(chat, toIds(selections), toIds(excludes));
  }),
  command("showChatTipPopover", {}, async (_context, position, callback) => {
    const { showChatTipPopover } = await import("@/views/chats/chat-tip-popover");
    return showChatTipPopover(position, asCallback(callback));
  }),
  command("showChangeFontPopover", {}, async (_context, position, callback) => {
    const { showChangeFontPopover } = await import("@/views/chats/chat-change-font-popover");
    return showChangeFontPopover(position, asCallback(callback));
  }),
  command("showChatBulletinSettingDialog", { apiLevel: 4 }, async (_context, given, callback) => {
    const chat = asChat(given);
    if (!chat) return undefined;
    const { showChatBulletinSettingDialog } = await import(
      "@/views/chats/chat-bulletin-setting-dialog"
    );
    return showChatBulletinSettingDialog(chat, asCallback(callback));
  }),
  command(
    "showConfirmSendFilesDialog",
    { apiLevel: 4 },
    async (_context, files, isSizeLimit, callback) => {
      const { showConfirmSendFilesDialog } = await import(
        "@/views/chats/confirm-send-files-dialog"
      );
      return showConfirmSendFilesDialog(files, isSizeLimit === true, asCallback(callback));
    },
  ),
  command(
    "showChatGroupSettingsDialog",
    { apiLevel: 4 },
    async (context, given, submit, callback) => {
      const chat = findChat(context, given);
      if (!chat) return undefined;
      const dialog = await import("@/views/chats/chat-group-settings-dialog");
      return dialog.showChatGroupSettingsDialog(chat, submit, asCallback(callback));
    },
  ),
  command(
    "showChatAvatarSettingsDialog",
    { apiLevel: 4, fromContent: true },
    async (context, given, callback) => {
      const chat = findChat(context, given);
      if (!chat) return undefined;
      const dialog = await import("@/views/chats/chat-avatar-settings-dialog");
      return dialog.showChatAvatarSettingsDialog(chat, asCallback(callback));
    },
  ),
  command(
    "showChatCommittersSettingDialog",
    { apiLevel: 4 },
    async (context, given, submit, callback) => {
      const chat = findChat(context, given);
      if (!chat) return undefined;
      const dialog = await import("@/views/chats/chat-committers-setting-dialog");
      return dialog.showChatCommittersSettingDialog(chat, submit, asCallback(callback));
    },
  ),
  command(
    "showCreateChatDialog",
    { apiLevel: 4, fromContent: true },
    async (_context, selections, callback) => {
      const { showCreateChatDialog } = await import("@/views/chats/chat-create-dialog");
      return showCreateChatDialog(toIds(selections), asCallback(callback));
    },
  ),
  command(
    "showChatAddCategoryDialog",
    { apiLevel: 4, fromContent: true },
    async (context, given, callback) => {
      const chat = findChat(context, given);
      if (!chat) return undefined;
      const dialog = await import("@/views/chats/chat-add-category-dialog");
      return dialog.showChatAddCategoryDialog(chat, asCallback(callback));
    },
  ),
  command(
    "showChatMentionsDialog",
    { apiLevel: 4, fromContent: true },
    async (_context, cgid, callback) => {
      const { showChatMentionsDialog } = await import("@/views/chats/chat-mentions-dialog");
      return showChatMentionsDialog(cgid, asCallback(callback));
    },
  ),
  command(
    "showMessageInDialog",
    { apiLevel: 4, fromContent: true },
    async (_context, message, cgid, callback) => {
      const { showMessageInDialog } = await import("@/views/chats/message-view-dialog");
      const chat = typeof cgid === "string" ? cgid : undefined;
      const shown = message instanceof ChatMessage ? message : Number(message);
      return showMessageInDialog(shown, chat, asCallback(callback));
    },
  ),
  command("viewMedia", { apiLevel: 2, fromContent: true }, async (context, media) => {
    if (context.fromContent && leadsToOtherMachine(String(media))) {
      console.warn("Untrusted links can't open files from other computers.", media);
      return;
    }
    const { showMediaPreviewWindow } = await import("@/views/common/media-preview-window");
    const shown = isRecord(media) ? media : String(media ?? "");
    return showMediaPreviewWindow(shown, windowOptionsOf(context));
  }),
  command(
    "viewChatMessageImage",
    { apiLevel: 2, fromContent: true },
    async (context, cgid, messageID) => {
      const { showChatMessageImagePreivew } = await import(
        "@/views/chats/message-content/chat-message-image-preview"
      );
      return showChatMessageImagePreivew(cgid, Number(messageID), windowOptionsOf(context));
    },
  ),
  command("openWebviewWindow", { apiLevel: 2 }, async (_context, options) => {
    const { openWebviewWindow } = await import("@/views/common/webview-window");
    return openWebviewWindow(options);
  }),
  command("openTextEditor", { apiLevel: 2 }, async (_context, textInfo, options) => {
    const { openTextEditorWindow } = await import("@/views/common/text-editor-window");
    return openTextEditorWindow(textInfo, options);
  }),
  command(
    "showChatHistoryDialog",
    { apiLevel: 2, fromContent: true },
    async (_context, chat, messageID, callback) => {
      const { showChatHistoryDialog } = await import("@/views/history/chat-history-dialog");
      return showChatHistoryDialog(chat, messageID, asCallback(callback));
    },
  ),
  command("showChatsHistoryWindow", { apiLevel: 2, fromContent: true }, async (_context, cgid) => {
    const { showChatsHistoryWindow } = await import("@/views/history/history-window");
    return showChatsHistoryWindow(typeof cgid === "string" ? cgid : "");
  }),
  command(
    "showExtensionDialog",
    { apiLevel: 6, fromContent: true },
    async (_context, given, callback) => {
      const extension = getExt(typeof given === "string" ? given : given.name);
      if (!extension) return undefined;
      const dialog = await import("@/views/exts/extension-detail-dialog");
      return dialog.showExtensionDetailDialog(extension, asCallback(callback));
    },
  ),
  command("showExtensionInstallDialog", { apiLevel: 6 }, async (_context, extension, callback) => {
    const dialog = await import("@/views/exts/extension-install-dialog");
    return dialog.showExtensionInstallDialog(extension, asCallback(callback));
  }),
  command("openMindMapWindow", {}, async (_context, mindMapInfo) => {
    const { openMindMapWindow } = await import("@/views/common/mind-map-window");
    return openMindMapWindow(mindMapInfo);
  }),
  command("showDisplaySourceSelector", {}, async (_context, sources, options, callback) => {
    const { showDisplaySourceSelector } = await import("@/views/common/display-source-selector");
    const given = isRecord(options) ? options : {};
    return showDisplaySourceSelector(sources, { ...given, Lang: lang }, asCallback(callback));
  }),
  command("showConfirmCloseWithP2p", {}, () =>
    showConfirm(lang.string("file.upload.p2p.exitHint.content")),
  ),
  command("contextMenu", {}, showMenu),
  command("closeDisplay", { apiLevel: 2 }, closeDisplay),
  command("closeModal", { apiLevel: 2 }, closeDisplay),
];

/** Must be called once after the window has been rendered. */
export default function registerUICommands(texts: Lang): void {
  setLangObj(texts);
  for (const register of commands) register();
  registerPictureOpener((src, title) =>
    perform(() =>
      executeCommand("viewMedia", { current: { src, title, prev: false, next: false } }),
    ),
  );
  initUpdateView();
}
