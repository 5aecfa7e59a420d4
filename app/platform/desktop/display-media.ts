/** Captures a screen or window as a media stream. */
import type { Display } from "electron";
import { env } from "./env";

type SourceType = "screen" | "window";

/** A screen or window that the user can choose. Pictures are data URLs. */
export interface DisplaySource {
  readonly id: string;
  readonly name: string;
  readonly type: SourceType;
  readonly appIcon?: string;
  readonly thumbnail?: string;
  readonly thumbnailSize?: { readonly width: number; readonly height: number };
  readonly display_id?: string;
  readonly display?: Display | undefined;
}

export interface DisplayMediaOptions {
  /** A list, or a comma-separated text. */
  readonly types?: readonly SourceType[] | string;
  /** Returns the id of the chosen source, or null. Not called if there is only one source. */
  readonly displaySelector?: (
    sources: readonly DisplaySource[],
  ) => string | null | Promise<string | null>;
  readonly thumbnailSize?: { readonly width: number; readonly height: number };
  readonly fetchWindowIcons?: boolean;
  readonly fetchThumbnail?: boolean;
  readonly fetchDisplayInfo?: boolean;
  readonly includeAudio?: boolean;
}

type CapturedSource = Awaited<ReturnType<typeof shellAPI.desktopCapturerGetSources>>[number];

const readTypes = (types: DisplayMediaOptions["types"] = ["screen", "window"]): SourceType[] =>
  (typeof types === "string" ? types.split(",") : types)
    .map((type) => type.trim())
    .filter((type) => type === "screen" || type === "window");

function describeSource(
  { id, name, appIcon, thumbnail, display_id }: CapturedSource,
  { fetchWindowIcons = true, fetchThumbnail = true, fetchDisplayInfo }: DisplayMediaOptions,
  displays: readonly Display[],
): DisplaySource {
  return {
    id,
    name,
    type: id.startsWith("screen:") ? "screen" : "window",
    ...(fetchWindowIcons && appIcon && !appIcon.isEmpty() && { appIcon: appIcon.toDataURL() }),
    ...(fetchThumbnail &&
      !thumbnail.isEmpty() && {
        thumbnail: thumbnail.toDataURL(),
        thumbnailSize: thumbnail.getSize(),
      }),
    ...(fetchDisplayInfo &&
      display_id && {
        display_id,
        display: displays.find((display) => String(display.id) === display_id),
      }),
  };
}

/** Electron's constraint for streaming a capture source. */
const captureConstraint = (id: string) => ({
  mandatory: { chromeMediaSource: "desktop", chromeMediaSourceId: id },
});

async function chooseSource(options: DisplayMediaOptions): Promise<string | null> {
  const { displaySelector, fetchWindowIcons = true, fetchThumbnail = true } = options;
  const sources = await shellAPI.desktopCapturerGetSources({
    types: readTypes(options.types),
    fetchWindowIcons,
    ...(!fetchThumbnail && { thumbnailSize: { width: 0, height: 0 } }),
    ...(fetchThumbnail && options.thumbnailSize && { thumbnailSize: options.thumbnailSize }),
  });
  if (sources.length < 2 || !displaySelector) return sources[0]?.id ?? null;
  const displays = options.fetchDisplayInfo ? await shellAPI.getAllDisplays() : [];
  return displaySelector(sources.map((source) => describeSource(source, options, displays)));
}

/** Returns undefined if there is no source or the user cancelled. */
async function getDisplayMediaStream(
  options: DisplayMediaOptions = {},
): Promise<MediaStream | undefined> {
  const id = await chooseSource(options);
  if (id === null) return undefined;
  const constraints: object = {
    video: captureConstraint(id),
    audio: options.includeAudio ? { mandatory: { chromeMediaSource: "desktop" } } : false,
  };
  return navigator.mediaDevices.getUserMedia(constraints);
}

type MediaType = Parameters<typeof shellAPI.getMediaAccessStatus>[0];

export const displayMedia = {
  /** Always true on Linux, which has no such permission. */
  isGrantedScreenAccess: async (type: MediaType = "screen"): Promise<boolean> =>
    env.isLinux || (await shellAPI.getMediaAccessStatus(type)) === "granted",
  getDisplayMediaStream,
};
