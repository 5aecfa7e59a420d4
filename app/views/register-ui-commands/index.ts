/**
 * The window's dialogs, toasts and menus as commands, for links, extensions and modules that don't
 * know the views. What isn't built has no row.
 */
import { showContextMenu } from "@/components/context-menu";
import { displayHide, type LayerCallback } from "@/components/display";
import type { PickerEmoji } from "@/components/emoji-picker/emoji-data";
import { showMessager } from "@/components/messager";
import { setLangObj, showAlert, showConfirm, showModal, showPrompt } from "@/components/modal";
import type { PopoverPosition } from "@/components/popover";
import {
  type CommandContext,
  type CommandHandler,
  type CommandOptions,
  registerCommand,
} from "@/core/commander";
import type { FileData } from "@/core/files/file-data";
import { Chat, toIds } from "@/core/im/chat";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import type { Lang } from "@/core/lang";
import type { Todo } from "@/core/todo";
import { isRecord } from "@/utils/is-record";
import { leadsToOtherMachine } from "@/utils/sanitize-html";

/** `fromContent` stands where a command only shows something or leaves the last step to the person. */
interface UICommand extends CommandOptions {
  readonly name: string;
  readonly run: CommandHandler<never>;
}

const optionsOf = ({ options }: CommandContext): Record<string, unknown> =>
  isRecord(options) ? options : {};

/** Calls end with a callback or with options; the registry has read the options. */
const asCallback = (value: unknown): LayerCallback | null =>
  typeof value === "function" ? (value as LayerCallback) : null;

/** Command lines hold texts only. */
const readJSON = (value: unknown): unknown =>
  typeof value === "string" && value !== "" ? JSON.parse(value) : value;

function showMenu(context: CommandContext, ...args: readonly unknown[]): void {
  const options = optionsOf(context);
  const [position, items, props] = ["position", "items", "props"].map((name, index) => {
    const given = args[index];
    // The options are the last argument too.
    return readJSON(given === undefined || given === context.options ? options[name] : given);
  });
  if (!isRecord(position) || !Array.isArray(items)) {
    throw new Error("A menu needs a position and a list of items.");
  }
  showContextMenu(position, items, isRecord(props) ? props : {});
}

function closeDisplay(context: CommandContext, id?: unknown, remove?: unknown): void {
  const { displayId, removeModal = true } = context;
  const target = (isRecord(id) ? undefined : id) || displayId;
  const isRemoved = String((isRecord(remove) ? undefined : remove) ?? removeModal) !== "false";
  displayHide(typeof target === "string" ? target : undefined, null, isRemoved);
}

/** The chat that is given, else the one that the call is about, else the one on the screen. */
function findChat({ chat: subject }: CommandContext, given: unknown): Chat | null | undefined {
  const chat = given || subject || getActiveChatGid();
  if (chat instanceof Chat) return chat;
  return typeof chat === "string" ? chatsStore.getChat(chat) : null;
}

const commands: readonly UICommand[] = [
  {
    name: "showChatSendCodeDialog",
    apiLevel: 4,
    fromContent: true,
    async run(context: CommandContext, given?: unknown) {
      const chat = findChat(context, given);
      if (!chat) return;
      const { showChatCodeDialog } = await import("@/views/chats/chat-send-code-dialog");
      showChatCodeDialog(chat);
    },
  },
  {
    name: "showMessager",
    apiLevel: 5,
    run: (context: CommandContext, message: string, callback?: unknown) =>
      showMessager(message, optionsOf(context), asCallback(callback)),
  },
  {
    name: "showAlert",
    apiLevel: 5,
    run: (context: CommandContext, content: string, callback?: unknown) =>
      showAlert(content, optionsOf(context), asCallback(callback)),
  },
  {
    name: "showConfirm",
    apiLevel: 5,
    run: (context: CommandContext, content: string, callback?: unknown) =>
      showConfirm(content, optionsOf(context), asCallback(callback)),
  },
  {
    name: "showPrompt",
    apiLevel: 5,
    run: (context: CommandContext, title: string, value?: string, callback?: unknown) =>
      showPrompt(
        title,
        typeof value === "string" ? value : "",
        optionsOf(context),
        asCallback(callback),
      ),
  },
  {
    name: "showModal",
    apiLevel: 5,
    run: (context: CommandContext, callback?: unknown) =>
      showModal(optionsOf(context), asCallback(callback)),
  },
  {
    name: "showTodoEditDialog",
    apiLevel: 6,
    fromContent: true,
    async run(_context: CommandContext, todo?: unknown, callback?: unknown) {
      const { showTodoEditDialog } = await import("@/views/todo/todo-editor-dialog");
      return showTodoEditDialog(isRecord(todo) ? (todo as Todo) : null, asCallback(callback));
    },
  },
  {
    name: "showEmojiPopover",
    apiLevel: 4,
    async run(
      _context: CommandContext,
      position: PopoverPosition,
      select: (emoji: PickerEmoji) => unknown,
      callback?: unknown,
    ) {
      const { showEmojiPopover } = await import("@/views/common/emoji-popover");
      return showEmojiPopover(position, select, asCallback(callback));
    },
  },
  {
    name: "showConfirmSendFilesDialog",
    apiLevel: 4,
    fromContent: true,
    async run(
      _context: CommandContext,
      files: readonly FileData[],
      isSizeLimit?: unknown,
      callback?: unknown,
    ) {
      const { showConfirmSendFilesDialog } = await import(
        "@/views/chats/confirm-send-files-dialog"
      );
      return showConfirmSendFilesDialog(files, isSizeLimit === true, asCallback(callback));
    },
  },
  {
    name: "showCreateChatDialog",
    apiLevel: 4,
    fromContent: true,
    async run(_context: CommandContext, selections?: unknown, callback?: unknown) {
      const { showCreateChatDialog } = await import("@/views/chats/chat-create-dialog");
      return showCreateChatDialog(toIds(selections), asCallback(callback));
    },
  },
  {
    name: "showChatMentionsDialog",
    apiLevel: 4,
    fromContent: true,
    async run(_context: CommandContext, cgid: string, callback?: unknown) {
      const { showChatMentionsDialog } = await import("@/views/chats/chat-mentions-dialog");
      return showChatMentionsDialog(cgid, asCallback(callback));
    },
  },
  {
    name: "showMessageInDialog",
    apiLevel: 4,
    fromContent: true,
    async run(_context: CommandContext, message: unknown, cgid?: unknown, callback?: unknown) {
      const { showMessageInDialog } = await import("@/views/chats/message-view-dialog");
      const chat = typeof cgid === "string" ? cgid : undefined;
      const shown = message instanceof ChatMessage ? message : Number(message);
      return showMessageInDialog(shown, chat, asCallback(callback));
    },
  },
  {
    name: "viewMedia",
    apiLevel: 2,
    fromContent: true,
    async run({ fromContent }: CommandContext, media: unknown) {
      if (fromContent && leadsToOtherMachine(String(media))) {
        console.warn("A link that others wrote asks for a file of another machine.", media);
        return;
      }
      const { showMediaPreviewDialog } = await import("@/components/media-preview-dialog");
      return showMediaPreviewDialog(
        isRecord(media) ? media : { current: { src: String(media ?? "") } },
      );
    },
  },
  {
    name: "viewChatMessageImage",
    apiLevel: 2,
    fromContent: true,
    async run(context: CommandContext, cgid: string, messageID: unknown) {
      const { showChatMessageImagePreivew } = await import(
        "@/views/chats/message-content/chat-message-image-preview"
      );
      return showChatMessageImagePreivew(cgid, Number(messageID), optionsOf(context));
    },
  },
  { name: "contextMenu", run: showMenu },
  { name: "closeDisplay", apiLevel: 2, run: closeDisplay },
  { name: "closeModal", apiLevel: 2, run: closeDisplay },
];

/** Once, when the window stands. */
export default function registerUICommands(lang: Lang): void {
  setLangObj(lang);
  for (const { name, run, ...options } of commands) registerCommand(name, run, null, options);
}
