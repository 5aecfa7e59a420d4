/** Shows a picture, video or sound, or its loading and error state. */
import { type CSSProperties, type ReactNode, type SyntheticEvent, useState } from "react";
import lang from "@/core/lang";
import { classes } from "@/utils/html-helper";
import Icon from "./icon";
import Image from "./image";
import { showToast } from "./messager";
import { pressable } from "./pressable";

export type MediaType = "image" | "video" | "audio";
export type MediaStatus = "ok" | "loading" | "broken";

/** One of several formats of a video or sound. */
export interface MediaSource {
  readonly src: string;
  readonly type?: string;
}

export interface MediaViewProps {
  status?: MediaStatus | undefined;
  mediaType?: MediaType | undefined;
  source?: string | readonly MediaSource[] | undefined;
  /** MIME type of a single video or audio source. */
  sourceType?: string | undefined;
  /** Shown if there is no source. */
  thumbnail?: string | undefined;
  hint?: string | undefined;
  /** In percent. */
  progress?: number | undefined;
  loadingText?: string | undefined;
  brokenMessage?: ReactNode;
  onRequestReload?: (() => unknown) | undefined;
  controls?: boolean | undefined;
  maxWidth?: number | "100%" | undefined;
  className?: string | undefined;
}

/** The loading text is hidden in narrower boxes. */
const MIN_TEXT_WIDTH = 120;

const LOADING_GLYPHS = { image: "image-filter-hdr", video: "video", audio: "music" } as const;

type BrokenViewProps = Pick<MediaViewProps, "mediaType" | "brokenMessage" | "onRequestReload">;

export function BrokenMedia({ mediaType, brokenMessage, onRequestReload }: BrokenViewProps) {
  const reload = onRequestReload && { onClick: () => onRequestReload() };
  return (
    <div
      className={classes("media-broken", { "has-reload": Boolean(onRequestReload) })}
      {...reload}
      {...pressable<HTMLDivElement>({ ...reload }, "button")}
    >
      <Icon name={mediaType === "image" ? "image-off" : "image-broken"} />
      {brokenMessage && <div className="media-broken-message">{brokenMessage}</div>}
      {onRequestReload && <div className="strong">{lang.string("common.rerequest")}</div>}
    </div>
  );
}

type LoadingViewProps = Pick<MediaViewProps, "loadingText" | "maxWidth"> & {
  mediaType: MediaType;
  progress: number;
};

function LoadingMedia({ mediaType, progress, loadingText, maxWidth }: LoadingViewProps) {
  const hasText = typeof maxWidth !== "number" || maxWidth >= MIN_TEXT_WIDTH;
  const bar = { "--progress": progress || 100 } as CSSProperties;
  return (
    <div className="media-loading">
      <Icon name={LOADING_GLYPHS[mediaType]} className="media-loading-glyph" />
      <div className="media-loading-text">
        <Icon name="loading" className="spin" /> {"\u00a0"}
        {hasText && loadingText} {progress !== 0 && `${Math.floor(progress)}%`}
      </div>
      <div
        role="progressbar"
        aria-label={loadingText || lang.string("common.loading")}
        aria-valuenow={progress ? Math.floor(progress) : undefined}
        className={classes("progress", { waiting: progress === 0 })}
        style={bar}
      />
    </div>
  );
}

type PlayerProps = Pick<MediaViewProps, "sourceType" | "controls" | "hint" | "brokenMessage"> & {
  mediaType: "video" | "audio";
  source: string | readonly MediaSource[];
};

function Player({ mediaType, source, sourceType, controls, hint, brokenMessage }: PlayerProps) {
  const [problem, setProblem] = useState<"failed" | "no-frames" | null>(null);
  const broken = <BrokenMedia mediaType={mediaType} brokenMessage={brokenMessage} />;
  if (problem) return problem === "failed" ? broken : null;
  const sources: readonly MediaSource[] =
    typeof source === "string"
      ? [{ src: source, ...(sourceType && { type: sourceType }) }]
      : source;
  const content = (
    <>
      {sources.map(({ src, type }, index) => (
        <source
          key={src}
          src={src}
          type={type}
          // The browser tries all sources in order, so only the last error counts.
          onError={index === sources.length - 1 ? () => setProblem("failed") : undefined}
        />
      ))}
      {broken}
    </>
  );
  const shared = { controls, "aria-label": hint };
  if (mediaType === "audio") return <audio {...shared}>{content}</audio>;
  const checkFrames = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) => {
    if (currentTarget.getVideoPlaybackQuality().totalVideoFrames > 0) return;
    showToast(lang.string("file.cannotPreviewTheFile"), { type: "warning", autoHide: true });
    setProblem("no-frames");
  };
  return (
    <video {...shared} autoPlay muted onPlaying={checkFrames}>
      {content}
    </video>
  );
}

function renderMedia(props: MediaViewProps): ReactNode {
  const {
    status = "ok",
    mediaType = "image",
    source,
    thumbnail,
    hint,
    progress = 0,
    brokenMessage,
    onRequestReload,
    controls = true,
  } = props;
  if (status === "loading") {
    return (
      <LoadingMedia
        mediaType={mediaType}
        progress={progress}
        loadingText={props.loadingText}
        maxWidth={props.maxWidth}
      />
    );
  }
  if (status === "ok" && source?.length && mediaType !== "image") {
    return (
      <Player
        key={JSON.stringify(source)}
        mediaType={mediaType}
        source={source}
        sourceType={props.sourceType}
        controls={controls}
        hint={hint}
        brokenMessage={brokenMessage}
      />
    );
  }
  const picture = (typeof source === "string" ? source : source?.[0]?.src) || thumbnail;
  if (status === "ok" && picture) {
    return (
      <Image
        key={picture}
        src={picture}
        alt={hint || picture}
        aria-label={hint || lang.string("file.image.title")}
        draggable={false}
      >
        <BrokenMedia mediaType="image" brokenMessage={brokenMessage} />
      </Image>
    );
  }
  return (
    <BrokenMedia
      mediaType={mediaType}
      brokenMessage={brokenMessage}
      onRequestReload={onRequestReload}
    />
  );
}

export default function MediaView(props: MediaViewProps) {
  return <div className={classes("media-view", props.className)}>{renderMedia(props)}</div>;
}
