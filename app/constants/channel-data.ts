import type { DesktopCapturerSource, MenuItemConstructorOptions } from "electron";

/** A program that is started when the application quits, such as the updater. */
export interface QuitTask {
  /** Program to run. */
  file: string;
  args: string[];
  /** The whole command line, for systems other than Windows. */
  command: string;
  cwd: string;
}

/** An image that is sent between a page and the main process. An empty image has the size 0. */
export interface ImageData {
  width: number;
  height: number;
  png: Uint8Array;
}

/** Formats of the same content that are copied to the clipboard together. */
export interface ClipboardFormats {
  text?: string;
  html?: string;
  rtf?: string;
}

export type CaptureSource<Thumbnail> = Omit<DesktopCapturerSource, "thumbnail" | "appIcon"> & {
  thumbnail: Thumbnail;
  appIcon: Thumbnail | null;
};

/** Picture of a display, for the overlay on which the user selects a part of the screen. */
export interface ScreenPicture extends ImageData {
  /** Empty if the system doesn't tell which display the picture belongs to. */
  displayId: string;
}

export interface ScreenDisplay {
  id: string;
  /** In CSS pixels. `scaleFactor` is the number of device pixels in one of them. */
  width: number;
  height: number;
  scaleFactor: number;
}

/** A screenshot that was copied to the clipboard. */
export interface ScreenshotImage {
  width: number;
  height: number;
  type: "image/png";
  clipboard: true;
}

/** A menu item as plain data, which can be sent to a page. */
export type MenuItemData = Pick<
  MenuItemConstructorOptions,
  "id" | "role" | "label" | "type" | "enabled" | "visible" | "checked" | "accelerator"
> & { submenu?: MenuItemData[] };

/** A window that an embedded page has requested. */
export interface WindowRequest {
  url: string;
  frameName: string;
  features: string;
  disposition: string;
  referrer: { url: string; policy: string };
  /** The addresses of all frames of the page, or only the origins of empty frames. */
  frames: readonly string[];
}

/** Data that doesn't change while the process runs. A page requests it once when it starts. */
export interface MachineFacts {
  platform: string;
  arch: string;
  versions: Readonly<Record<string, string>>;
  /** The environment variables that pages may read. */
  environment: Readonly<Record<string, string>>;
  commandLine: readonly string[];
  /** Relative paths are resolved in this folder. */
  workingFolder: string;
  appPath: string;
  locale: string;
  /** Frequently used folders, by their names in "app:getPath". */
  paths: Readonly<Record<string, string>>;
}

export interface FolderOptions {
  recursive?: boolean;
  mode?: number;
}

export interface RemoveOptions {
  recursive?: boolean;
  force?: boolean;
}

/** Without an encoding, the file is read as bytes. */
export type ReadOptions = string | { encoding?: string | null; flag?: string } | null;

export type WriteOptions = string | { encoding?: string; flag?: string; mode?: number } | null;

export interface NetworkAddress {
  address: string;
  netmask: string;
  family: "IPv4" | "IPv6";
  mac: string;
  internal: boolean;
  cidr: string | null;
}

export interface ProcessOptions {
  cwd?: string;
  env?: Record<string, string>;
  /** Milliseconds after which the program is ended. */
  timeout?: number;
  /** Encoding of the output. Default: UTF-8. */
  encoding?: string;
}

export interface ExecResult {
  error: ErrorData | null;
  stdout: string;
  stderr: string;
}

/** Output and end of a program that a page has started. */
export type ProcessEvent =
  | { type: "stdout" | "stderr"; text: string }
  | { type: "error"; error: ErrorData }
  | { type: "exit" | "close"; code: number | null; signal: string | null };

export interface PingOptions {
  /** Write addresses instead of names in the output. */
  numeric?: boolean;
  /** Seconds to wait for a reply. */
  timeout?: number;
  /** Number of requests to send. */
  min_reply?: number;
}

export interface PingResult {
  host: string;
  alive: boolean;
  /** Output of the ping command. */
  output: string;
  /** Average reply time in milliseconds. Null without a reply. */
  time: number | null;
}

/** The members of an error that are sent to another process. */
export interface ErrorData {
  name: string;
  message: string;
  code?: string | number;
  errno?: number;
  syscall?: string;
  path?: string;
  dest?: string;
}

/** Format of all replies between processes, in which errors keep their message and code. */
export type Reply<T = unknown> = { value: T } | { error: ErrorData };
