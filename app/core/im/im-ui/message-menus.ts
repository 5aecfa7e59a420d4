/** Context menus of messages, depending on their content. */
import { displayHide } from "@/components/display";
import { convertEmojiToString, decodeEmojiMessage } from "@/components/emoji";
import { getPictureAddress } from "@/components/guarded-picture";
import { showToast } from "@/components/messager";
import config from "@/config";
import { executeCommand } from "@/core/commander";
import type { Conference } from "@/core/conference/conference";
import type { MenuContext } from "@/core/context-menu";
import { dialogs } from "@/core/dialogs";
import { FileData } from "@/core/files/file-data";
import { filesStore } from "@/core/files/files-store";
import { ChatMessage, CONTENT_TYPES } from "@/core/im/chat-message";
import { type ByContentType, findByContentType } from "@/core/im/chat-message/kinds";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { deleteChatMessage, pinMessage, unpinMessage } from "@/core/im/im-server/chat-operations";
import type { ShareableContent } from "@/core/im/im-server/share-messages";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { getAllUserConfig, getCurrentUser } from "@/core/profile";
import { perform } from "@/core/server/perform";
import { createTodoFromMessage } from "@/core/todo";
import { isRoutePathMatch, setRoutePath } from "@/core/ui/router";
import { CodedError } from "@/utils/coded-error";
import { addSpaceForConferenceNumber } from "@/utils/conference-number";
import { getTimeBeforeDesc } from "@/utils/date-helper";
import { elementOf } from "@/utils/event-target";
import { restoreMessageContainAt } from "@/utils/string-helper";
import { copyMessages } from "./copy-messages";
import {
  canCopy,
  copyText,
  findChat,
  includeMenu,
  joinMenus,
  type MenuEntries,
} from "./menu-helper";

/** Web page that is shown in a card. */
export interface CardContent {
  readonly type?: string;
  readonly src?: string;
  readonly originSrc?: string;
  readonly insertCss?: string;
}

declare module "@/core/context-menu" {
  interface RegistryMenuOptions {
    /** Id of the message that contains the picture. */
    messageID?: number;
  }
  interface MenuContext {
    /** Starts the selection of several messages with this one. */
    startMultiSelection?: () => unknown;
    conference?: Conference | null;
    card?: { readonly webviewContent?: boolean; readonly content?: CardContent };
    file?: FileData;
    params?: readonly unknown[];
  }
}

declare module "@/core/commander" {
  interface CommandMap {
    showChatShareDialog: [content: ShareableContent | readonly ShareableContent[]];
  }
}

const findMessage = ({ message }: MenuContext): ChatMessage | undefined =>
  typeof message === "number" ? chatMessagesStore.peekCacheItem(message) : (message ?? undefined);

const restoreMentions = (text: string | undefined): string =>
  String(restoreMessageContainAt(text ?? ""));

/** Menu of a pinned message. */
export function createPinnedMenu(context: MenuContext): MenuEntries {
  const message = findMessage(context);
  const chat = findChat(context);
  const me = getCurrentUser();
  if (!message || !chat || !me) return [];
  return [
    !message.isImageContent && {
      id: "copy-message",
      label: lang.string("common.copy"),
      click: () => copyMessages([message]),
    },
    {
      id: "message-view",
      label: lang.string("common.viewDetail"),
      url: `krt://showChatMessage/${chat.gid}/${message.id}`,
    },
    (chat.isOne2One || chat.isAdmin(me)) && {
      id: "pinned-unpin",
      label: lang.string("chat.message.unpin"),
      click: () => void perform(() => unpinMessage(chat, message.id)),
    },
  ];
}

/** Closes the dialog that contains the message, if there is one. */
function hideDialogOf({ event }: MenuContext): void {
  const layer = elementOf(event?.target)?.closest(".display.modal");
  if (layer) displayHide(layer.id);
}

function replyTo({ cgid, id }: ChatMessage, context: MenuContext): void {
  getAllUserConfig()?.setChatReplyTo(cgid, id);
  sendContentToChat("", { cgid });
  if (!isRoutePathMatch("chats", "*", cgid)) setRoutePath("chats", "recents", cgid);
  hideDialogOf(context);
}

/** Items for all types of messages. */
export function createBasicMenu(context: MenuContext): MenuEntries {
  const message = findMessage(context);
  const chat = message && chatsStore.peekCacheItem(message.cgid);
  const me = getCurrentUser();
  if (!message || !chat || !me) return [];
  const { startMultiSelection } = context;
  const isSimple = config.ui["chat.simpleChatView"];
  const isAdmin = chat.isAdmin(me);
  // These actions require a message that is on the server.
  const isOpen = !chat.isArchived && !message.isInLocal;
  const canRetract = isOpen && (message.canDelete(me) || isAdmin) && !chat.isBot;
  const canPin = isOpen && message.canPin() && (chat.isOne2One || isAdmin);
  const isPinned = chat.isPinnedMessage(message.id);
  return [
    isOpen &&
      !chat.isMerged &&
      !chat.isReadonly(me) && {
        id: "message-reply",
        icon: "reply-outline",
        label: lang.string("chat.message.reply"),
        click: () => replyTo(message, context),
      },
    !isSimple &&
      !message.fileContent?.editable && {
        id: "message-share",
        icon: "mdi-share-outline",
        label: lang.string("chat.share"),
        click: () => void perform(() => executeCommand("showChatShareDialog", message)),
      },
    startMultiSelection &&
      !isSimple && {
        id: "message-multi-selection",
        icon: "mdi-checkbox-multiple-marked-circle-outline",
        label: lang.string("common.multiSelection"),
        click: () => void startMultiSelection(),
      },
    canRetract && {
      id: "message-retract",
      icon: "undo-variant",
      label: lang.string("chat.message.retract"),
      click: () => void perform(() => deleteChatMessage(message, chat)),
    },
    canPin &&
      isPinned && {
        id: "message-unpin",
        icon: "pin-off",
        label: lang.string("chat.message.unpin"),
        click: () => void perform(() => unpinMessage(chat, message.id)),
      },
    canPin &&
      !isPinned && {
        id: "message-pin",
        icon: "pin",
        label: lang.string("chat.message.pin"),
        click: () => void perform(() => pinMessage(chat, message.id), false),
      },
  ];
}

const canCreateTodo = (): boolean =>
  config.ui["todo.enable"] &&
  !config.ui["chat.simpleChatView"] &&
  getCurrentUser()?.backendType === "quibb";

export function createTextMenu(context: MenuContext): MenuEntries {
  const message = findMessage(context);
  if (!message) return [];
  return joinMenus(
    [
      canCopy() && {
        id: "message-copy",
        icon: "mdi-content-copy",
        label: lang.string("chat.message.copy"),
        click: () => copyMessages([message]),
      },
      canCopy() &&
        !message.isPlainTextContent && {
          id: "message-copy-md",
          icon: "mdi-markdown",
          label: lang.string("chat.message.copyMarkdown"),
          click: () => copyText(restoreMentions(message.content)),
        },
    ],
    [
      canCreateTodo() && {
        id: "message-todo",
        icon: "mdi-calendar-check",
        label: lang.string("todo.create"),
        click(_item, _index, event) {
          event.preventDefault();
          const page = elementOf(context.event?.target)?.ownerDocument;
          const draft = createTodoFromMessage(message, page);
          void perform(() => executeCommand("showTodoEditDialog", draft));
        },
      },
    ],
  );
}

export function createCodeMenu(context: MenuContext): MenuEntries {
  const { codeContent } = findMessage(context) ?? {};
  if (!codeContent || !canCopy()) return [];
  const { lang: language, name } = codeContent;
  const code = decodeEmojiMessage(codeContent.code);
  const mark = `${language ?? ""}${name ? `:${name}` : ""}`;
  return [
    {
      id: "message-copy",
      icon: "mdi-content-copy",
      label: lang.string("common.copyCode"),
      click: () => copyText(code),
    },
    {
      id: "message-copy-md",
      icon: "mdi-markdown",
      label: lang.string("chat.message.copyMarkdown"),
      click: () => copyText(`\`\`\`${mark}\n${code}\n\`\`\``),
    },
  ];
}

/** Menu of a meeting invitation. */
export function createConferenceCardMenu({ conference }: MenuContext): MenuEntries {
  if (!conference || !canCopy()) return [];
  const { number } = conference;
  return [
    {
      id: "conference-number-copy",
      icon: "mdi-content-copy",
      label: lang.string("common.copyConferenceNumber"),
      click() {
        const text = addSpaceForConferenceNumber(number);
        copyText(text);
        showToast(lang.format("common.copyConferenceNumber.messager", text), { autoHide: 2400 });
      },
    },
    {
      id: "openConferenceWindow",
      icon: "phone",
      label: lang.string("conference.join"),
      click: () => void perform(() => dialogs.joinConference(number)),
    },
  ];
}

export function createImageMenu(context: MenuContext): MenuEntries {
  const message = findMessage(context);
  const element = elementOf(context.event?.target)?.closest("img");
  if (!message || !element) return [];
  const file = filesStore.getMessageFile(message);
  const address = getPictureAddress(element) || file?.viewUrl || "";
  const url = address.startsWith("file://") ? address.slice(7).replace(/\?.*$/s, "") : address;
  const image = message.imageContent;
  const options = { messageID: message.id };
  return includeMenu("image", {
    ...context,
    ...{ url, dataType: image?.type, image, options },
    ...(file && { file }),
  });
}

function openDevTools({ event }: MenuContext): void {
  const webview = elementOf(event?.target)
    ?.closest(".app-message-bubble, [id^=message-]")
    ?.querySelector("webview");
  const open: unknown = webview && Reflect.get(webview, "openDevTools");
  if (typeof open === "function") open.call(webview);
  else console.warn("Cannot open dev tools for current webview.");
}

export function createUrlMenu(context: MenuContext): MenuEntries {
  const { event, card } = context;
  context.url ??= findMessage(context)?.objectContent?.url ?? "";
  const links = includeMenu("link", { url: context.url, ...(event && { event }) });
  const content = card?.webviewContent ? card.content : undefined;
  if (!content) return links;
  const address = encodeURIComponent(content.originSrc || content.src || "");
  const style = encodeURIComponent(content.insertCss ?? "");
  return joinMenus(links, [
    {
      id: "open-app",
      icon: "mdi-open-in-app",
      label: lang.string("ext.app.open"),
      url: `!openUrlInDialog/${address}/?size=lg&insertCss=${style}`,
    },
    content.type !== "iframe" && {
      icon: "mdi-auto-fix",
      label: lang.string("ext.app.openDevTools"),
      click: () => openDevTools(context),
    },
  ]);
}

export function createFileMenu({ message: _message, ...context }: MenuContext): MenuEntries {
  const message = findMessage({ message: _message });
  const file = message && filesStore.getMessageFile(message);
  return file ? includeMenu("file", { ...context, file }) : [];
}

type ContentMenu = (message: ChatMessage, context: MenuContext) => MenuEntries;

const menuNamed =
  (name: string): ContentMenu =>
  (_, context) =>
    includeMenu(name, context);

const createEmotionMenu: ContentMenu = ({ emotionContent }, context) => {
  if (!emotionContent?.content) return [];
  const emoji = convertEmojiToString({ shortname: emotionContent.content });
  return includeMenu("emoji", { ...context, emoji });
};

/** Items for each content type. They are shown above the items for all messages. */
const CONTENT_MENUS: ByContentType<ContentMenu> = {
  text: menuNamed("message.text"),
  plain: menuNamed("message.text"),
  emotion: createEmotionMenu,
  image: (message, context) =>
    message.emotionContent?.content
      ? createEmotionMenu(message, context)
      : includeMenu("message.image", context),
  file: menuNamed("message.file"),
  code: menuNamed("message.code"),
  object: ({ isUrlObject }, context) => (isUrlObject ? includeMenu("message.url", context) : []),
};

/** Menu of a message in a chat. */
export function createMessageMenu(context: MenuContext): MenuEntries {
  const { message: given, params } = context;
  const message = findMessage({ message: given ?? (Number(params?.[0]) || null) });
  if (!message) return [];
  // Packages create their items afterwards, from the same context.
  context.message = message;
  const createContentMenu = findByContentType(CONTENT_MENUS, message.contentType);
  return joinMenus(
    createContentMenu?.(message, context) ?? [],
    includeMenu("message.basic", context),
  );
}

/** Menu of a file in a chat's sidebar. */
export function createSidebarFileMenu({ file: given }: MenuContext): MenuEntries {
  // Packages only have the fields of a file.
  const file = given && FileData.create(given);
  if (!file?.isOK) return [];
  const share = (): Promise<unknown> => {
    const about = { user: getCurrentUser()?.id, cgid: file.cgid, date: Date.now() };
    const message = new ChatMessage({ ...about, contentType: CONTENT_TYPES.file });
    message.fileContent = file;
    return executeCommand("showChatShareDialog", message);
  };
  return [{ id: "file-share", label: lang.string("chat.share"), click: () => void perform(share) }];
}

const PERIODS = [
  ["oneWeek", "time.oneWeek", 50],
  ["oneMonth", "time.oneMonth", 80],
  ["halfYear", "time.halfYear", 100],
  ["oneYear", "time.oneYear", 150],
  ["twoYear", "time.twoYear", 200],
  ["all", "time.all", 200],
] as const;

const SPEEDS: Readonly<Record<string, "chats.history.sync.fast" | "chats.history.sync.slow">> = {
  oneWeek: "chats.history.sync.fast",
  all: "chats.history.sync.slow",
};

async function fetchHistory(options: object): Promise<unknown> {
  try {
    return await executeCommand("fetchChatsHistory", options);
  } catch (error) {
    // The progress of the running download is already visible.
    if (CodedError.create(error).message !== "BUSY") throw error;
    return undefined;
  }
}

/** Menu for choosing the period for which a chat's history, or all histories, are downloaded. */
export function createFetchHistoryMenu({ params }: MenuContext): MenuEntries {
  const chats = params?.[0] || undefined;
  return [
    { label: lang.string("chats.history.selectFetchTime"), disabled: true },
    ...PERIODS.map(([data, label, recPerPage]) => {
      const speed = SPEEDS[data];
      return {
        label: lang.string(label) + (speed ? ` (${lang.string(speed)})` : ""),
        data,
        click: () =>
          void perform(() =>
            fetchHistory({ chats, startDate: getTimeBeforeDesc(data), recPerPage }),
          ),
      };
    }),
  ];
}
