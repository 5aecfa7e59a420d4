import type { MediaItem } from "@/components/media-preview";
import { saveImage } from "@/core/files/file-menus";
import { filesStore } from "@/core/files/files-store";
import {
  type ChatImageItem,
  ChatMessageImageObtainer,
} from "@/core/im/chat-message-image-obtainer";
import platform from "@/platform";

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
  const obtainer = new ChatMessageImageObtainer(cgid, messageID, imageInfo);
  let shownID = messageID;
  const save = (viewUrl: string): void => {
    const { name = "", extName = "" } = filesStore.getMessageFile(shownID) ?? {};
    saveImage({ viewUrl, name, extName }).catch(console.warn);
  };
  await showMediaPreviewDialog(obtainer, {
    mediaPreviewProps: {
      onShow: ({ data }: MediaItem & Partial<Pick<ChatImageItem, "data">>) => {
        shownID = data?.messageID ?? shownID;
      },
      ...(platform.has("dialog.saveAsImageFromUrl") && { handleMediaSaveAs: save }),
    },
  });
}

export default showChatMessageImagePreivew;
