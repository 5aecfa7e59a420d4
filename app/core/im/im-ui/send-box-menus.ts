/** Toolbar and menus of the send box. */
import type { LayerCallback } from "@/components/display";
import { convertEmojiToString, type EmojiItem } from "@/components/emoji";
import { showToast } from "@/components/messager";
import { showConfirm } from "@/components/modal";
import type { PopoverPosition } from "@/components/popover";
import config from "@/config";
import { executeCommand } from "@/core/commander";
import {
  type ContextMenuItem,
  displayContextMenu,
  formatContextMenuItems,
  type MenuContext,
  type MenuEvent,
} from "@/core/context-menu";
import { dialogs } from "@/core/dialogs";
import { FileData } from "@/core/files/file-data";
import type { Chat } from "@/core/im/chat";
import { isOne2OneChatOnline } from "@/core/im/chat-helper";
import { sendFileMessage } from "@/core/im/im-server/file-messages";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { getAllUserConfig, getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import type { UserConfig } from "@/core/profile/user-config";
import { VersionSupport } from "@/core/server/feature-versions";
import { perform } from "@/core/server/perform";
import platform from "@/platform";
import type { OpenFileOptions } from "@/platform/common/open-file";
import { formatKeyDecoration } from "@/utils/shortcut";
import { nameTimeUnit } from "@/utils/time-unit";
import { canCaptureScreen, captureAndCutScreenImage } from "./capture-to-chat";
import { findChat, joinMenus, type MenuEntries } from "./menu-helper";

declare module "@/core/context-menu" {
  interface MenuContext {
    /**
     * Shows a preview of the draft. Undefined if there is no draft, missing if previews aren't
     * supported.
     */
    openMessagePreview?: (() => unknown) | undefined;
  }
}

declare module "@/core/commander" {
  interface CommandMap {
    showHotkeySettingDialog: [
      title: string,
      value: string | undefined,
      onChange: (hotkey: string) => unknown,
      callback?: LayerCallback,
    ];
    showChangeFontPopover: [position: PopoverPosition, callback?: LayerCallback];
    showChatTipPopover: [position: PopoverPosition, callback?: LayerCallback];
    showChatBulletinSettingDialog: [chat: Chat | string, callback?: LayerCallback];
  }
}

/** Menus call the handler with the item, its index and the event, buttons only with the event. */
type Click = (...args: readonly unknown[]) => void;

const isEvent = (value: unknown): value is MenuEvent =>
  typeof value === "object" && value !== null && "clientX" in value && "target" in value;

const onEvent =
  (handle: (event: MenuEvent) => unknown): Click =>
  (...args) => {
    const event = args.at(-1);
    if (isEvent(event)) void perform(() => handle(event));
  };

const above = ({ clientX: x, clientY: y, target }: MenuEvent) => ({
  x,
  y,
  target,
  placement: "top",
});

const showMenuAt = ({ clientX: x, clientY: y }: MenuEvent, items: MenuEntries): void => {
  displayContextMenu({ x, y }, formatContextMenuItems(items));
};

/** Only uses the first chosen file. */
const chooseFile = (options: string | OpenFileOptions, use: (file: File) => unknown): void =>
  platform.call("dialog.showOpenDialog", options, (files) => {
    const [file] = files ?? [];
    if (file) void perform(() => use(file));
  });

const PICTURES = {
  filters: [{ name: "Images", extensions: ["jpg", "jpeg", "png", "gif", "apng", "webp"] }],
};
const DOCUMENTS = ".xls,.xlsx,.doc,.docx,.ppt,.pptx";

const withMore = (text: string): string =>
  `${text} (${lang.string("chat.sendbox.toolbar.moreOptions")})`;

export function createCatureScreenContextMenuItems(): MenuEntries {
  if (!canCaptureScreen()) {
    throw new Error(`The platform(${platform.type}) not support take screenshots.`);
  }
  const settings = getAllUserConfig();
  const title = lang.string("imageCutter.setGlobalHotkey");
  const setHotkey = (hotkey: string): void => {
    if (settings) settings.captureScreenHotkey = hotkey;
  };
  return joinMenus(
    [
      {
        id: "captureScreen",
        label: lang.string("chat.sendbox.toolbar.captureScreen"),
        click: () => void captureAndCutScreenImage(),
      },
      {
        id: "hideAndCaptureScreen",
        label: lang.string("imageCutter.hideCurrentWindowAndCaptureScreen"),
        click: () => void captureAndCutScreenImage(true),
      },
    ],
    [
      {
        id: "captureScreenHotSetting",
        label: title,
        click: () =>
          void perform(() =>
            executeCommand(
              "showHotkeySettingDialog",
              title,
              settings?.captureScreenHotkey,
              setHotkey,
            ),
          ),
      },
    ],
  );
}

const isForOtherPerson = (chat: Chat, me: User): boolean =>
  chat.isOne2One && chat.theOtherMemberID !== me.id && me.isVersionSupport("p2pFileTransfer");

/**
 * Files that are too large for the server are transferred directly between the clients if possible.
 */
async function sendChosenFile(file: File, chat: Chat): Promise<void> {
  const me = getCurrentUser();
  const isDirect =
    me &&
    file.size > (me.uploadFileSize ?? 0) &&
    isForOtherPerson(chat, me) &&
    isOne2OneChatOnline(chat);
  if (!isDirect) {
    await sendFileMessage(file, chat);
    return;
  }
  const isAgreed =
    me.config.get("ui.chat.sendBigFileOnline") ||
    (await executeCommand("showConfirmSendFilesDialog", [FileData.create(file)], true)) === true;
  if (isAgreed) await dialogs.sendFilesByRTC([file], chat);
}

export function createFileServerContextMenuItems(chat: Chat): MenuEntries {
  const me = getCurrentUser();
  const sendOnline = (): void => {
    if (isOne2OneChatOnline(chat)) chooseFile("", (file) => dialogs.sendFilesByRTC([file], chat));
    else {
      const text = lang.string("chat.sendbox.toolbar.file.online.offlinewarning");
      showToast(text, { type: "warning" });
    }
  };
  return [
    {
      id: "sendFileOffLine",
      label: lang.string("chat.sendbox.toolbar.file.offline"),
      click: () => chooseFile("", (file) => sendFileMessage(file, chat)),
    },
    me &&
      isForOtherPerson(chat, me) && {
        id: "sendFileOnLine",
        label: lang.string("chat.sendbox.toolbar.file.online"),
        click: sendOnline,
      },
  ];
}

/** Sends a document that several members can edit on the server. */
async function sendSharedDocument(chat: Chat, settings: UserConfig): Promise<void> {
  if (settings.get("ui.chat.showCollaboraPrompt")) {
    if (!(await showConfirm(lang.string("file.collabora.prompt")))) return;
    settings.set("ui.chat.showCollaboraPrompt", false);
  }
  chooseFile(DOCUMENTS, (file) => {
    const document = FileData.create(file);
    document.editable = true;
    return sendFileMessage(document, chat);
  });
}

const HIDE_TITLE = ".wikistyle > p:first-of-type {display: none}";

function createMarkdownMenu(context: MenuContext): MenuEntries {
  const guide = config.ui["markdown.hintUrl"];
  const query = `?size=lg&insertCss=${encodeURIComponent(HIDE_TITLE)}`;
  const { openMessagePreview } = context;
  return [
    "openMessagePreview" in context && {
      label: lang.string("chat.sendbox.toolbar.previewDraft"),
      icon: "mdi-file-find",
      disabled: !openMessagePreview,
      click: () => void openMessagePreview?.(),
    },
    guide && {
      label: lang.string("chat.sendbox.toolbar.markdownGuide"),
      icon: "sprite-input-help",
      url: `!openUrlInDialog/${encodeURIComponent(guide)}/${query}`,
    },
  ];
}

function createMarkdownItem(settings: UserConfig, context: MenuContext): ContextMenuItem {
  const { sendMarkdown } = settings;
  const more = sendMarkdown ? formatContextMenuItems(createMarkdownMenu(context)) : [];
  const label = lang.string(
    `chat.sendbox.toolbar.markdown.${sendMarkdown ? "enabled" : "disabled"}`,
  );
  return {
    id: "markdown",
    icon: sendMarkdown ? "sprite-input-markdown-sel" : "sprite-input-markdown-unsel",
    label: more.length > 0 ? withMore(label ?? "") : label,
    click() {
      settings.sendMarkdown = !sendMarkdown;
    },
    ...(more.length > 0 && {
      contextMenu: onEvent((event) => executeCommand("contextMenu", above(event), more)),
    }),
  };
}

/** Describes the pending announcement beside its button. */
function describeBulletin(settings: UserConfig, { gid }: Chat): object {
  const pending = settings.getChatBulletinSetting(gid);
  if (!pending) return {};
  const { type, duration, unit } = pending;
  const period = `${duration} ${nameTimeUnit(unit, duration, lang.name)}`;
  const content = `${lang.string(`chat.bulletin.type.${type}`)} ${period}`;
  return { className: "pill warning-pale text-warning", content };
}

export function createSendBoxToolbar(context: MenuContext): MenuEntries {
  const chat = findChat(context);
  const me = getCurrentUser();
  if (!chat || !me) return [];
  const { config: settings } = me;
  const { gid: cgid } = chat;
  const hasFiles = me.isVersionSupport(VersionSupport.fileServer);
  const hasDocuments =
    hasFiles &&
    !chat.isBot &&
    me.isVersionSupport(VersionSupport.collaboraEditing) &&
    me.isServerSideIntegrated("collaboraOffice");
  const pickEmoji = (emoji: EmojiItem): void =>
    sendContentToChat(convertEmojiToString(emoji), { type: "emoji" });
  return joinMenus(
    [
      {
        id: "emoticon",
        icon: "sprite-input-emoji",
        label: lang.string("chat.sendbox.toolbar.emoticon"),
        click: onEvent((event) => executeCommand("showEmojiPopover", above(event), pickEmoji)),
      },
      hasFiles && {
        id: "image",
        icon: "sprite-input-image",
        label: lang.string("chat.sendbox.toolbar.image"),
        click: () =>
          chooseFile(PICTURES, (file) => sendContentToChat(file, { type: "image", cgid })),
      },
      canCaptureScreen() && {
        id: "captureScreen",
        icon: "sprite-input-screenshot",
        label: withMore(
          `${lang.string("chat.sendbox.toolbar.captureScreen")} ${formatKeyDecoration(settings.captureScreenHotkey)}`,
        ),
        click: onEvent(({ target }) => {
          const button = target instanceof Element && target.closest<HTMLElement>("a, button");
          const captured = captureAndCutScreenImage();
          if (!button) return;
          // Its hint would be in the picture.
          button.blur();
          void captured.then(() => {
            if (document.activeElement === document.body) button.focus();
          });
        }),
        contextMenu: onEvent((event) => showMenuAt(event, createCatureScreenContextMenuItems())),
      },
    ],
    [
      chat.isBot && {
        id: "bot-command-hint",
        icon: settings.botMode === "command" ? "mdi-robot botmode-command" : "mdi-robot",
        label: lang.string("chat.sendbox.toolbar.command"),
        click() {
          settings.botMode = settings.botMode === "command" ? "" : "command";
        },
      },
    ],
    [
      hasFiles && {
        id: "file",
        icon: "sprite-input-file",
        label: lang.string("chat.sendbox.toolbar.file"),
        click: () => chooseFile("", (file) => sendChosenFile(file, chat)),
        contextMenu: onEvent((event) => showMenuAt(event, createFileServerContextMenuItems(chat))),
      },
      hasDocuments && {
        id: "sendCollaboraFile",
        icon: "sprite-input-file-collab",
        label: lang.string("chat.sendbox.toolbar.file.collabora"),
        click: () => void perform(() => sendSharedDocument(chat, settings)),
      },
      config.ui["chat.sendCode.enable"] && {
        id: "code",
        icon: "sprite-input-code",
        label: lang.string("chat.sendbox.toolbar.code"),
        click: () => void perform(() => executeCommand("showChatSendCodeDialog", cgid)),
      },
      config.ui["chat.sendMarkdown"] && createMarkdownItem(settings, context),
      !config.ui["chat.simpleChatView"] && {
        id: "setFontSize",
        icon: "mdi-format-size",
        label: lang.string("chat.sendbox.toolbar.setFontSize"),
        click: onEvent((event) => executeCommand("showChangeFontPopover", above(event))),
      },
      settings.showMessageTip &&
        !config.ui["chat.hideMessageTipPopover"] && {
          id: "tips",
          icon: "sprite-input-help",
          label: lang.string("chat.sendbox.toolbar.tips"),
          click: onEvent((event) => executeCommand("showChatTipPopover", above(event))),
        },
    ],
    [
      chat.isGroupOrSystem &&
        chat.isAdmin(me) && {
          id: "bulletin",
          icon: "mdi-bullhorn",
          label: lang.string("chat.sendbox.toolbar.bulletin"),
          click: () => void perform(() => executeCommand("showChatBulletinSettingDialog", chat)),
          ...describeBulletin(settings, chat),
        },
    ],
  );
}

/** Menu for choosing the key that sends a message. */
export function createSendButtonMenu(): MenuEntries {
  const settings = getAllUserConfig();
  if (!settings) return [];
  const current = formatKeyDecoration(settings.sendMessageHotkey);
  const hotkeys = (config.ui["hotkey.sendMessageOptions"] ?? []).map((hotkey) =>
    formatKeyDecoration(hotkey),
  );
  return [
    { label: lang.string("chat.sendbox.changeHotkeyTip"), disabled: true },
    ...hotkeys.map((label) => ({
      label,
      checked: label === current,
      click() {
        settings.sendMessageHotkey = label;
      },
    })),
    !hotkeys.includes(current) && { label: current, checked: true },
  ];
}
