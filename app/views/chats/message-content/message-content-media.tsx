import { type HTMLAttributes, memo, use, useEffect, useId } from "react";
import Button from "@/components/button";
import MediaHolder, { type MediaHolderProps } from "@/components/media-holder";
import replaceable from "@/components/replaceable";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { FileData } from "@/core/files/file-data";
import type { ChatMessage } from "@/core/im/chat-message";
import type { Lang } from "@/core/lang";
import { classes } from "@/utils/html-helper";
import HistoryWindowContext from "@/views/chats/history-window-context";
import useChatMessageUnread from "@/views/chats/use-chat/use-chat-message-unread";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import useMessageFile from "@/views/files/use-message-file";

export interface MessageContentMediaProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  mediaHolderProps?: Partial<MediaHolderProps> | undefined;
}

const HIGHEST = 360;
const MEDIA = { image: "image", video: "video", audio: "audio" } as const;

const mediaTypeOf = ({ previewType }: FileData) =>
  previewType !== undefined && previewType in MEDIA
    ? MEDIA[previewType as keyof typeof MEDIA]
    : MEDIA.image;

/** Forwarded messages share a file, which only knows one of them. */
function openPreview(file: FileData, { cgid, id }: ChatMessage): void {
  const { previewType, viewUrl, remoteUrl, gid } = file;
  const src = viewUrl ?? remoteUrl;
  if (previewType !== "image" || !src) return;
  void chathistoryAPI.preview.showChatMessageImagePreivew(cgid, id, {
    imageInfo: { src },
    id: `imageFile-${gid}`,
  });
}

/** Returns the state of the media box: the picture, the progress or an error. */
function describeState(file: FileData, lang: Lang): Partial<MediaHolderProps> {
  const { networking, isSendByMe, thumbnailViewUrl, thumbnailRemoteUrl } = file;
  const broken = {
    status: "broken",
    onRequestReload: () => void chathistoryAPI.downloadFileToCache(file, { showError: true }),
  } as const;
  const loading = {
    status: "loading",
    progress: networking.progress,
    loadingText: lang.string("file.loading"),
  } as const;
  if (networking.error) return broken;
  if (networking.isInProgress) {
    return { ...loading, ...(isSendByMe && { thumbnail: thumbnailViewUrl ?? undefined }) };
  }
  const source = thumbnailViewUrl ?? thumbnailRemoteUrl;
  if (source) {
    return {
      status: "ok",
      source,
      // The file is already here, so it's damaged or has an unknown format.
      ...(thumbnailViewUrl && { brokenMessage: lang.string("file.cannotPreviewTheFile") }),
    };
  }
  return networking.isDownloadFail ? broken : loading;
}

/** Loads the thumbnail immediately, also if it was deleted from the cache. */
function useThumbnail(file: FileData | null): void {
  // Load failed thumbnails again after a reconnect, so that the user doesn't have to request each
  // one.
  useReconnect(file?.networking.isDownloadFail ?? false, () => {
    void chathistoryAPI.downloadFileToCache(file, { isThumb: file?.hasThumb ?? false });
  });
  useEffect(() => {
    if (!file?.isInRemote || file.cacheThumbnailPath === null) return;
    const fetchMissing = async (): Promise<void> => {
      // A large picture may have been sent or loaded before a restart.
      if (file.needLoadIamgeBtn) await chathistoryAPI.filesNetwork.checkCache(file);
      if (file.cacheThumbnailPath && (await file.checkCachePath(true))) return;
      await chathistoryAPI.downloadFileToCache(file, { isThumb: file.hasThumb });
    };
    fetchMissing().catch(console.warn);
  }, [file]);
}

/** Loads the full picture when it is visible and its message has been read. */
function useFullPicture(file: FileData | null, id: string, isUnread: boolean): void {
  const isOnRequest = use(HistoryWindowContext);
  useEffect(() => {
    const element = document.getElementById(id);
    if (isOnRequest || !file || !element || isUnread || file.cachePath === null) return undefined;
    const sight = new IntersectionObserver((entries) => {
      const isSeen = entries.some(({ intersectionRatio }) => intersectionRatio > 0);
      if (!isSeen || !file.needAutoLoadOriginImage) return;
      void chathistoryAPI.filesNetwork.downloadFileNoThrows(file);
    });
    sight.observe(element);
    return () => sight.disconnect();
  }, [file, id, isUnread, isOnRequest]);
}

/** Picture, video or audio file that is stored on the server. */
function MessageContentMedia({
  message,
  className,
  mediaHolderProps,
  ...rest
}: MessageContentMediaProps) {
  const [lang] = useLang();
  const id = useId();
  const file = useMessageFile(message);
  const [isUnread] = useChatMessageUnread(message.cgid, message.index);
  useThumbnail(file);
  useFullPicture(file, id, isUnread);
  if (!file) return null;
  const { downloadFileToCache, getFileNetworkErrorMessage } = chathistoryAPI;
  const { mediaWidth, mediaHeight, thumbnailWidth, thumbnailHeight } = file;
  const state = describeState(file, lang);
  // Use the thumbnail's own size unless the caller limits it or its height isn't plausible.
  const isBounded = Boolean(mediaHolderProps?.maxHeight) || Number(thumbnailHeight) > HIGHEST;
  return (
    <MediaHolder
      {...rest}
      width={mediaWidth}
      height={mediaHeight}
      {...(isBounded ? null : { thumbnailWidth, thumbnailHeight })}
      hint={file.name}
      mediaType={mediaTypeOf(file)}
      sourceType={file.mimeType}
      brokenMessage={getFileNetworkErrorMessage(file) ?? lang.string("file.downloadFailed")}
      {...state}
      onDoubleClick={() => state.status === "ok" && openPreview(file, message)}
      {...mediaHolderProps}
      id={id}
      className={classes("app-message-content-media", className)}
    >
      {file.needLoadIamgeBtn && (
        <Button
          className="app-message-load-image small"
          icon={{ name: "cloud-download", size: 18 }}
          label={lang.string("menu.image.download")}
          onClick={() => void downloadFileToCache(file)}
        />
      )}
    </MediaHolder>
  );
}

export default replaceable("views/chats/MessageContentMedia", memo(MessageContentMedia));
