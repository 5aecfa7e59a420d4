/** One file of each kind that clients can show. */
/// <reference types="vite/client" />
import type { FileAttachment } from "@dev-server/company/attachments";
import melody from "./melody.ogg?inline";
import { createPdf } from "./pdf";
import sunrise from "./sunrise.webm?inline";
import {
  createGbkText,
  createLog,
  createLongCode,
  HTML,
  LOG_SIZE,
  MARKDOWN,
  MIND_MAP,
} from "./texts";
import { createWord } from "./word";

/**
 * Pairs a file with the words that ask for it.
 */
export interface Sample {
  /** What people call it when they ask for it. */
  words: RegExp;
  /**
   * Its content is a finished value or a function; with a function, the work waits until the file
   * is needed.
   */
  file: FileAttachment;
}

/**
 * Drops everything up to the first comma, such as "data:audio/ogg;base64,", and decodes the rest.
 */
const fromDataUrl = (url: string): Buffer => Buffer.from(url.slice(url.indexOf(",") + 1), "base64");

const GUIDE = [
  { text: "Book your train at least two weeks ahead." },
  { text: "Hotels up to 120 a night need no approval." },
  { text: "Keep all receipts and hand them in within a month." },
  { text: "" },
  { text: "Open the travel page", url: "https://example.com/travel" },
];

/**
 * `size` stays undefined except for the log, which states it beside a function as content.
 */
const sample = (
  words: RegExp,
  name: string,
  type: string,
  content: FileAttachment["content"],
  size?: number,
): Sample => ({ words, file: { name, type, content, size } });

/**
 * "log in" and "log out" don't ask for the log file. The Chinese words stand outside `\b`, which
 * only recognises ASCII letters, digits and "_" as parts of a word. Without the flag `g` the
 * expressions keep no position between tests, so they can be reused freely.
 */
export const SAMPLES: readonly Sample[] = [
  sample(/markdown/i, "新人手册.md", "text/markdown", MARKDOWN),
  sample(/\bgbk\b/i, "旧系统说明.txt", "text/plain", createGbkText),
  sample(/\bsource\b|源码|源代码/i, "stock.ts", "text/plain", createLongCode),
  sample(/\blog\b(?! (?:in|out))|日志/i, "server-log.txt", "text/plain", createLog, LOG_SIZE),
  sample(/\bhtml\b|网页/i, "秋季活动.html", "text/html", HTML),
  sample(/\bpdf\b/i, "travel-guide.pdf", "application/pdf", () => createPdf("Travel guide", GUIDE)),
  sample(/mind ?map|思维导图|脑图/i, "产品规划.mm", "application/x-freemind", MIND_MAP),
  sample(/\b(?:sound|music|audio)\b|声音|音乐/i, "melody.ogg", "audio/ogg", () =>
    fromDataUrl(melody),
  ),
  sample(/\b(?:film|video)\b|视频|影片/i, "sunrise.webm", "video/webm", () => fromDataUrl(sunrise)),
  sample(
    /\bword\b|docx/i,
    "会议邀请.docx",
    "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
    () => createWord(["会议邀请", "各位同事：", "周四下午三点，三楼会议室。", "赵敏"]),
  ),
];
