/** Actions for files and pictures, for context menus and buttons. */
import type { LayerCallback } from "@/components/display";
import { showToast } from "@/components/messager";
import config from "@/config";
import { executeCommand, isRegisteredCommand } from "@/core/commander";
import {
  addContextMenuCreator,
  type ContextMenuItem,
  type MaybeMenuEntry,
} from "@/core/context-menu";
import type { Chat } from "@/core/im/chat";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { perform } from "@/core/server/perform";
import platform from "@/platform";
import { blobToDataURI } from "@/utils/file-helper";
import { boundsOf } from "@/utils/page-zoom";
import { getChatsLink } from "./chats-link";
import type { FileData } from "./file-data";
import type { PreviewType } from "./file-kinds";
import { abortUploadFile, dismissUploadFailedFile, downloadFileNoThrows } from "./files-network";
import { type FileReference, getFileData } from "./files-store";
import {
  editOfficeFile,
  openFile,
  openPath,
  previewFile,
  saveFile,
  showFileInFolder,
} from "./files-ui";

/**
 * Declares the parameters of the command, so that the call in viewMessageItem is checked against
 * them.
 */
declare module "@/core/commander" {
  interface CommandMap {
    showChatHistoryDialog: [
      chat: Chat | string,
      messageID: number | string,
      callback?: LayerCallback,
    ];
  }
}

/**
 * These options also become fields of the menu context through the declaration near the end, so a
 * component that opens a context menu can set them there.
 */
export interface FileMenuOptions {
  /** By default, files can be previewed if there is a viewer for their type. */
  readonly canPreview?: boolean | ((file: FileData) => boolean);
  /** Return "default" to show the default preview. */
  readonly onRequestPreview?: ((file: FileData) => unknown) | null;
  /** Adds an action that shows the file's message in its chat. */
  readonly canViewMessage?: boolean;
  /** Adds an action that shows the file's message with those around it. */
  readonly canViewMessageContext?: boolean;
}

/** An action for a file, as a menu item or button. */
export type FileAction = {
  readonly key: string;
  readonly title: string;
  readonly icon: string;
  readonly onClick: () => void;
};

/**
 * The title is resolved when the action is created, but `run` only on a click. `void` drops the
 * result, as `onClick` returns nothing.
 */
const action = (key: string, title: string, icon: string, run: () => unknown): FileAction => ({
  key,
  title,
  icon,
  onClick: () => void perform(run),
});

/**
 * The element type includes undefined so that `has` accepts the preview type of a file that has
 * none.
 */
const OFFICE: ReadonlySet<PreviewType | undefined> = new Set(["doc", "ppt", "xls"]);

/**
 * The server integration is required in every case. Beyond that, the built-in combination of
 * package and backend needs no permission, while other users need "integration/office".
 */
function canOpenDocuments(): boolean {
  const user = getCurrentUser();
  if (!user?.isServerSideIntegrated("collaboraOffice")) return false;
  const isBuiltIn = config.pkg.name === "kanvoclient" && user.backendType === "kanvo";
  return isBuiltIn || user.permissions.includes("integration/office");
}

/**
 * A function replaces the test for a preview type, so it can allow files that have none. It can't
 * lift the restriction on office documents: for an "xls" file, the result is still false if
 * canOpenDocuments refuses.
 */
function isPreviewAllowed(file: FileData, canPreview: FileMenuOptions["canPreview"]): boolean {
  const isWanted =
    typeof canPreview === "function" ? canPreview(file) : canPreview && Boolean(file.previewType);
  if (!isWanted) return false;
  return !OFFICE.has(file.previewType) || canOpenDocuments();
}

/**
 * Undefined means that the upload needs no attention and the ordinary actions apply. A running
 * upload can only be cancelled; a failed one can be sent again or dismissed. Both require that the
 * user sent the file and that it is local.
 */
function getUploadItems(file: FileData): FileAction[] | undefined {
  const { isSendByMe, isInLocal, networking } = file;
  if (!isSendByMe || !isInLocal) return undefined;
  if (networking.isUploading) {
    const icon = "mdi-close-circle text-danger";
    return [action("cancel", lang.string("common.cancel"), icon, () => abortUploadFile(file))];
  }
  if (!networking.isUploadFail) return undefined;
  const icon = "mdi-close-circle text-warning";
  return [
    action("reupload", lang.string("file.reupload"), "mdi-reload", () =>
      getChatsLink().sendAgain(file),
    ),
    action("dismiss", lang.string("file.abort"), icon, () => dismissUploadFailedFile(file)),
  ];
}

/**
 * Any result other than "default" means that the callback has handled the preview, including
 * undefined and a promise. An async callback therefore can't ask for the default preview.
 */
function requestPreview(file: FileData, onRequest: FileMenuOptions["onRequestPreview"]): void {
  if (!onRequest || onRequest(file) === "default") previewFile(file);
}

/** Shows the file's message. */
const viewMessageItem = (
  { cgid, messageID }: FileData,
  id: string,
  icon: string,
  command: "showChatHistoryDialog" | "showChatMessage",
): FileAction | false =>
  messageID !== undefined &&
  action(id, lang.string("chat.view.context"), icon, () =>
    executeCommand(command, cgid, messageID),
  );

/**
 * The order of the entries below is the order in the menu. Callers get an empty list, not
 * undefined, if nothing can be done with the file.
 */
export function getFileMenuItems(
  file: FileData,
  {
    canPreview = true,
    onRequestPreview,
    canViewMessage = false,
    canViewMessageContext = false,
  }: FileMenuOptions = {},
): FileAction[] {
  // Must come before the test of `isOK`, so that uploads can be cancelled or repeated whatever
  // that test says. These actions replace all the others.
  const uploadItems = getUploadItems(file);
  if (uploadItems) return uploadItems;
  if (!file.isOK) return [];
  const isPreviewable = isPreviewAllowed(file, canPreview);
  // Opening needs a local copy as well as the remote file, whereas downloading below needs only
  // the remote one.
  const isHere = file.isInRemote && Boolean(file.cachePath);
  // "edit" and "preview" exclude each other through `editable`, and both depend on isPreviewable,
  // so an editable document without office access gets neither.
  const actions = [
    isPreviewable &&
      file.editable &&
      action("edit", lang.string("file.edit"), "mdi-pencil", () => editOfficeFile(file)),
    isPreviewable &&
      !file.editable &&
      action("preview", lang.string("file.preview"), "mdi-magnify", () =>
        requestPreview(file, onRequestPreview),
      ),
    canViewMessageContext &&
      viewMessageItem(file, "view-context", "mdi-comment-eye-outline", "showChatHistoryDialog"),
    canViewMessage &&
      viewMessageItem(file, "view-message", "mdi-comment-arrow-right-outline", "showChatMessage"),
    isHere && action("open", lang.string("file.open"), "open-in-app", () => openFile(file)),
    isHere &&
      action("open-folder", lang.string("file.openFolder"), "folder-outline", () =>
        showFileInFolder(file),
      ),
    file.isInRemote &&
      action("download", lang.string("common.download"), "mdi-arrow-down-bold-circle-outline", () =>
        saveFile(file),
      ),
  ];
  // Conditions that aren't met leave false in the list, which must not reach the menu.
  return actions.filter((entry) => entry !== false);
}

/**
 * Counterpart of `action` for context menus, which name the same fields differently.
 */
const item = (id: string, label: string, icon: string, run: () => unknown): ContextMenuItem => ({
  id,
  label,
  icon,
  click: () => void perform(run),
});

/** Formats that other programs can't paste, so they are converted. */
const DRAWN_TYPES = ["image/bmp", "image/tiff", "image/gif", "image/svg"] as const;

/**
 * For a data URI, the type comes from its head: "data:image/gif;base64,…" gives "image/gif". This
 * is done only for the formats that need converting; for others, and for files that aren't text,
 * the recorded MIME type is used.
 */
function findImageType({ originFile, mimeType }: FileData): string {
  if (typeof originFile !== "string") return mimeType;
  const [head = ""] = originFile.split(";", 1);
  return ["svg", "bmp", "tiff", "gif"].some((type) => head.includes(type))
    ? head.replace(/^data:/, "")
    : mimeType;
}

/**
 * Tries the sources in a fixed order: conversion for the drawn types, then the original data, then
 * the cached file. It throws if none applies, which tryCopyImage reports to the user.
 */
async function copyImage(file: FileData): Promise<void> {
  const type = findImageType(file);
  const { originFile, cachePath } = file;
  // Compares prefixes because the full type can be longer, as in "image/svg+xml".
  if (DRAWN_TYPES.some((drawn) => type.startsWith(drawn))) {
    const { viewUrl, mediaWidth, mediaHeight } = file;
    const size = { mediaWidth, mediaHeight };
    // The path and URL are added only if they aren't empty, so the platform never receives an
    // empty value for them.
    await platform.call("clipboard.writeBmpTiffImageFromFile", {
      ...size,
      ...(cachePath && { cachePath }),
      ...(viewUrl && { viewUrl }),
    });
  } else if (originFile) {
    // A string is passed on as it is; a blob must first be converted to a data URI, as the call
    // takes text.
    const content = typeof originFile === "string" ? originFile : await blobToDataURI(originFile);
    await platform.call("clipboard.writeImageFromUrl", content, "base64");
  } else if (cachePath) await platform.call("clipboard.writeImageFromUrl", cachePath, "path");
  else throw new Error("The picture has no local file.");
}

/**
 * Handles failures itself, so the promise it gives to `perform` doesn't reject when copying fails.
 */
async function tryCopyImage(file: FileData): Promise<void> {
  try {
    await copyImage(file);
  } catch (error) {
    console.error("The picture can't be copied.", error);
    showToast(lang.error("CANNOT_HANDLE_IMAGE"), { type: "danger" });
  }
}

/** Near the bottom of the open chat, or in the default position. */
function placeOverChat(): { readonly style?: React.CSSProperties } {
  const bodies = [...document.querySelectorAll<HTMLElement>(".app-chat-body")];
  // Several chats can be in the document at once. `offsetParent` is null for elements that aren't
  // displayed, so this finds the visible one.
  const body = bodies.find(({ offsetParent }) => offsetParent !== null);
  if (!body) return {};
  const { top, height, width } = boundsOf(body);
  // With a top of 50, a height of 600 and a width of 800, the message is placed at 570 from the
  // top and 400 from the left.
  return { style: { position: "absolute", top: top + height - 80 || 20, left: width / 2 } };
}

async function saveImage({ viewUrl, extName, name }: FileData): Promise<void> {
  // Drops the query, so "a.png?x=1" becomes "a.png". Without a URL the address is empty, but the
  // menu item is disabled in that case.
  const [address = ""] = (viewUrl ?? "").split("?", 1);
  const path = await platform.call("dialog.saveAsImageFromUrl", address, "", extName, name);
  // No path means that nothing was saved, for example because the dialog was cancelled, so no
  // message is shown.
  if (!path) return;
  const showInFolder = () => platform.call("ui.showItemInFolder", path);
  showToast(lang.format("file.fileSavedAt.format", path), {
    closeButton: false,
    autoHide: 2000,
    ...placeOverChat(),
    actions: platform.has("ui.openFileItem")
      ? [
          { label: lang.string("file.open"), click: () => void openPath(path) },
          { label: lang.string("file.openFolder"), click: () => void perform(showInFolder) },
        ]
      : [],
  });
}

/** @param options options of the image viewer */
export function getImageMenuItems(
  reference: FileReference,
  options: object = {},
): ContextMenuItem[] {
  const file = getFileData(reference);
  if (!file) return [];
  const isEmbedded = file.isBase64;
  const isHere = Boolean(file.cachePath);
  // `viewUrl` is read after waiting, because the download can change the record. Embedded pictures
  // carry their data and skip the download.
  const view = async () => {
    if (!isEmbedded) await downloadFileNoThrows(file);
    // Without a picture, its message shows why the download has failed.
    if (file.viewUrl) await executeCommand("viewMedia", file.viewUrl, options);
  };
  // An empty `cachePath` and null differ here. With "", the picture can be downloaded and copying
  // is disabled until then; with null, there is no download item but copying stays enabled. Items
  // whose platform function is missing are left out, while those that only lack data are shown
  // disabled.
  const entries: MaybeMenuEntry[] = [
    isRegisteredCommand("viewMedia") &&
      item("view-image", lang.string("menu.image.view"), "mdi-magnify", view),
    !isEmbedded &&
      file.cachePath === "" &&
      item("download-image", lang.string("menu.image.download"), "mdi-download", () =>
        downloadFileNoThrows(file),
      ),
    platform.has("clipboard.writeImageFromUrl") && {
      ...item("copy-image", lang.string("menu.image.copy"), "mdi-content-copy", () =>
        tryCopyImage(file),
      ),
      disabled: !isHere && file.cachePath !== null && !isEmbedded,
    },
    platform.has("dialog.saveAsImageFromUrl") && {
      ...item("save-image", lang.string("menu.image.saveAs"), "mdi-content-save-outline", () =>
        saveImage(file),
      ),
      disabled: !file.viewUrl,
    },
    !isEmbedded &&
      platform.has("ui.openFileItem") && {
        ...item("open-image", lang.string("menu.image.open"), "open-in-app", () => openFile(file)),
        disabled: !isHere,
      },
  ];
  return entries.filter((entry) => typeof entry === "object" && entry !== null);
}

/**
 * Lets the creators below pass the rest of their context on as options without converting it.
 */
declare module "@/core/context-menu" {
  interface MenuContext extends FileMenuOptions {}
}

addContextMenuCreator([
  {
    match: "file",
    apiLevel: 4,
    // A context without a file gives no items. All remaining context fields arrive as options, and
    // getFileMenuItems picks those it knows.
    create: ({ file, ...options }) => (file ? getFileMenuItems(file, options) : []),
  },
  {
    match: "image",
    apiLevel: 4,
    // Here the remaining fields go to the image viewer instead. A reference that can't be resolved
    // gives an empty menu inside getImageMenuItems.
    create: ({ file, ...options }) => getImageMenuItems(file, options),
  },
]);
