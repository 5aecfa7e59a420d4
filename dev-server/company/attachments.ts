import { pick } from "./seed";

/**
 * Subjects of the generated pictures. These contain no text, so they look the same on every
 * machine.
 */
export type Motif = "hills" | "chart" | "screen" | "plan" | "city" | "desk" | "parrot";

export interface PictureAttachment {
  name: string;
  motif: Motif;
  width: number;
  height: number;
}

export interface FileAttachment {
  name: string;
  /** Media type. */
  type: string;
  /** The content, or a function that creates it on each download. */
  content: string | (() => string | Uint8Array);
  /** In bytes; computed on first use if it isn't given. */
  size?: number | undefined;
}

/** Describes a file of the prepared company. Its content is generated on download. */
export type Attachment = PictureAttachment | FileAttachment;

export const isPicture = (attachment: Attachment): attachment is PictureAttachment =>
  "motif" in attachment;

export const contentOf = ({ content }: FileAttachment): Buffer =>
  Buffer.from(typeof content === "string" ? content : content());

const THUMBNAIL_EDGE = 360;

export function attachmentSize(attachment: Attachment): number {
  if (!isPicture(attachment)) {
    attachment.size ??= contentOf(attachment).length;
    return attachment.size;
  }
  // Pictures are padded to this size, so that it is known without drawing them.
  return 20_000 + Math.round(attachment.width * attachment.height * 0.12);
}

/** Small pictures have no thumbnail. */
export function thumbnailSize(width: number, height: number) {
  const scale = THUMBNAIL_EDGE / Math.max(width, height);
  if (scale >= 1) return undefined;
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}

/** The content of a file's message. Clients need all of these fields. */
export function describe(
  attachment: Attachment,
  id: number,
  gid: string,
  user: number,
  date: number,
) {
  const size = attachmentSize(attachment);
  const base = {
    gid,
    id,
    name: attachment.name,
    senderId: user,
    send: true,
    size,
    time: date * 1000,
  };
  if (!isPicture(attachment)) return { ...base, type: attachment.type };
  const { width, height } = attachment;
  const thumbnail = thumbnailSize(width, height);
  return {
    ...base,
    type: "image/png",
    isImage: true,
    mediaType: "image",
    width,
    height,
    hasThumb: thumbnail !== undefined,
    ...(thumbnail && { thumbnailWidth: thumbnail.width, thumbnailHeight: thumbnail.height }),
  };
}

const PICTURES: readonly PictureAttachment[] = [
  { name: "截图 2.png", motif: "screen", width: 1280, height: 800 },
  { name: "weekly-numbers.png", motif: "chart", width: 1200, height: 700 },
  { name: "流程图.png", motif: "plan", width: 1400, height: 900 },
  { name: "IMG_2041.png", motif: "hills", width: 1600, height: 1067 },
  { name: "office.png", motif: "desk", width: 1000, height: 750 },
  { name: "夜景.png", motif: "city", width: 900, height: 1350 },
];

const TEXTS: readonly FileAttachment[] = [
  {
    name: "会议纪要.md",
    type: "text/markdown",
    content: "# 会议纪要\n\n- 需求评审通过\n- 下周一开始联调\n- 风险：第三方接口尚未就绪\n",
  },
  {
    name: "orders.csv",
    type: "text/csv",
    content:
      "id,customer,total\n1001,Nordwind,1280.50\n1002,海风贸易,730.00\n1003,Sakura,2210.75\n",
  },
  {
    name: "server.log",
    type: "text/plain",
    content:
      "09:14:02 INFO  started\n09:14:07 WARN  slow query (1204 ms)\n09:15:31 INFO  241 clients\n",
  },
];

export const anyPicture = (...parts: number[]) => pick(PICTURES, ...parts);
export const anyText = (...parts: number[]) => pick(TEXTS, ...parts);
