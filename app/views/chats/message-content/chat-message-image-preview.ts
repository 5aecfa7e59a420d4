import {
  type ChatImageItem,
  ChatMessageImageObtainer,
} from "@/core/im/chat-message-image-obtainer";
import {
  type MediaPreviewWindowOptions,
  showMediaPreviewWindow,
} from "@/views/common/media-preview-window";

export interface ImagePreviewOptions extends MediaPreviewWindowOptions {
  /** Data of the picture that is already known. */
  readonly imageInfo?: Partial<ChatImageItem>;
}

/** Opens a picture of a chat in the viewer, where the user can browse the others. */
export function showChatMessageImagePreivew(
  cgid: string,
  messageID: number,
  { imageInfo, ...options }: ImagePreviewOptions = {},
): Window | null {
  const obtainer = new ChatMessageImageObtainer(cgid, messageID, imageInfo);
  // By default the window's id is derived from the address, which may be missing.
  const id = imageInfo?.src ? undefined : `message-${messageID}`;
  return showMediaPreviewWindow(obtainer, { ...(id && { id }), ...options });
}

export default showChatMessageImagePreivew;
