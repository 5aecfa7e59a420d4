import {
  type ChatImageItem,
  ChatMessageImageObtainer,
} from "@/core/im/chat-message-image-obtainer";

export interface ImagePreviewOptions {
  /** What is known of the picture already. */
  imageInfo?: Partial<ChatImageItem>;
  readonly [option: string]: unknown;
}

/** Shows a picture of a chat large; from there people step to the others. */
export async function showChatMessageImagePreivew(
  cgid: string,
  messageID: number,
  { imageInfo }: ImagePreviewOptions = {},
): Promise<void> {
  const { showMediaPreviewDialog } = await import("@/components/media-preview-dialog");
  await showMediaPreviewDialog(new ChatMessageImageObtainer(cgid, messageID, imageInfo));
}

export default showChatMessageImagePreivew;
