import type { DesktopCapturerSource, MenuItemConstructorOptions } from "electron";

/** Started while the application quits; the updater passes one. */
export interface QuitTask {
  /** Program to run. */
  file: string;
  args: string[];
  /** The whole command line, for systems other than Windows. */
  command: string;
  cwd: string;
}

/** An image on its way between a page and the main process; an empty one has no pixels. */
export interface ImageData {
  width: number;
  height: number;
  png: Uint8Array;
}

/** Formats that stand on the clipboard together. */
export interface ClipboardFormats {
  text?: string;
  html?: string;
  rtf?: string;
}

export type CaptureSource<Thumbnail> = Omit<DesktopCapturerSource, "thumbnail" | "appIcon"> & {
  thumbnail: Thumbnail;
  appIcon: Thumbnail | null;
};

/** A display and what it shows, for the overlay on which people cut out a screenshot. */
export interface ScreenPicture extends ImageData {
  /** Empty on systems that don't tell which display a picture is of. */
  displayId: string;
}

export interface ScreenDisplay {
  id: string;
  /** In pixels of a page, of which each is this many of the display's. */
  width: number;
  height: number;
  scaleFactor: number;
}

/** A screenshot that lies on the clipboard. */
export interface ScreenshotImage {
  width: number;
  height: number;
  type: "image/png";
  clipboard: true;
}

/** A menu item as plain data: what remains of a built menu when it crosses to a page. */
export type MenuItemData = Pick<
  MenuItemConstructorOptions,
  "id" | "role" | "label" | "type" | "enabled" | "visible" | "checked" | "accelerator"
> & { submenu?: MenuItemData[] };

/** A page inside an embedded web view asked for this window. */
export interface WindowRequest {
  url: string;
  frameName: string;
  features: string;
  disposition: string;
  referrer: { url: string; policy: string };
}

/** What stays the same as long as the process runs; a page asks for it once, when it starts. */
export interface MachineFacts {
  platform: string;
  arch: string;
  versions: Readonly<Record<string, string>>;
  /** The few environment variables that pages know. */
  environment: Readonly<Record<string, string>>;
  commandLine: readonly string[];
  /** Relative paths resolve against this folder. */
  workingFolder: string;
  appPath: string;
  locale: string;
  /** The folders that pages ask for most, by the names of "app:getPath". */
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

/** Without an encoding a file is read as bytes. */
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
  /** How output is read; UTF-8 unless told otherwise. */
  encoding?: string;
}

export interface ExecResult {
  error: ErrorData | null;
  stdout: string;
  stderr: string;
}

/** What becomes of a program that a page started, in the order in which it happens. */
export type ProcessEvent =
  | { type: "stdout" | "stderr"; text: string }
  | { type: "error"; error: ErrorData }
  | { type: "exit" | "close"; code: number | null; signal: string | null };

export interface PingOptions {
  /** Addresses instead of names in the output. */
  numeric?: boolean;
  /** Seconds to wait for a reply. */
  timeout?: number;
  /** Echo requests to send. */
  min_reply?: number;
}

export interface PingResult {
  host: string;
  alive: boolean;
  /** What the ping command wrote. */
  output: string;
  /** Mean time in milliseconds, when a reply came. */
  time: number | null;
}

/** An error as it crosses between processes, with the members that callers look at. */
export interface ErrorData {
  name: string;
  message: string;
  code?: string | number;
  errno?: number;
  syscall?: string;
  path?: string;
  dest?: string;
}

/** Every answer crosses in this form, so that an error keeps its message and code. */
export type Reply<T = unknown> = { value: T } | { error: ErrorData };
