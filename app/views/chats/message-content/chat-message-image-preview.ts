import {
  type ChatImageItem,
  ChatMessageImageObtainer,
} from "@/core/im/chat-message-image-obtainer";
import {
  type MediaPreviewWindowOptions,
  showMediaPreviewWindow,
} from "@/views/common/media-preview-window";

export interface ImagePreviewOptions extends MediaPreviewWindowOptions {
  /** What is known of the picture already. */
  readonly imageInfo?: Partial<ChatImageItem>;
}

/** Shows a picture of a chat large; from there people step to the others. */
export function showChatMessageImagePreivew(
  cgid: string,
  messageID: number,
  { imageInfo, ...options }: ImagePreviewOptions = {},
): Window | null {
  const obtainer = new ChatMessageImageObtainer(cgid, messageID, imageInfo);
  // Without an address, the window can't be named by it.
  const id = imageInfo?.src ? undefined : `message-${messageID}`;
  return showMediaPreviewWindow(obtainer, { ...(id && { id }), ...options });
}

export default showChatMessageImagePreivew;
