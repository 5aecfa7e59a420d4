import { fetchReply } from "@/platform/common/fetch-reply";
import type { OnProgress } from "@/platform/common/transfer";
import { CodedError, Codes } from "@/utils/coded-error";
import { avoidPackageSuffix, writeStream, writeWhole } from "./whole-file";

export interface DownloadOptions {
  readonly onProgress?: OnProgress;
  /** Revalidate cached responses with the server. */
  readonly disableCache?: boolean;
  readonly signal?: AbortSignal;
}

/**
 * Returns 0 when the length is unknown. For compressed responses, "content-length" isn't the length
 * of the decoded body.
 */
function readLength({ headers }: Response): number {
  const encoding = headers.get("content-encoding") ?? "identity";
  return encoding === "identity" ? Number(headers.get("content-length")) : 0;
}

/** Turns connection errors into coded errors. Disk errors aren't affected. */
async function* readBody(body: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = body.getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read().catch((error: unknown) => {
        throw new CodedError(Codes.HTTP_REQUEST_FAIL, "Download request error.", { error });
      });
      if (done) return;
      yield value;
    }
  } finally {
    await reader.cancel().catch(() => {});
  }
}

/** Downloads to disk and returns the path. An incomplete download leaves no file behind. */
export async function downloadFileWithRequest(
  url: string,
  target: string,
  { onProgress, disableCache = false, ...options }: DownloadOptions = {},
): Promise<string> {
  const cache = disableCache ? "no-cache" : "default";
  const response = await fetchReply(url, { ...options, cache });
  const { ok, status, statusText, body } = response;
  if (!ok) {
    await body?.cancel();
    throw new CodedError(Codes.HTTP_STATUS_ERROR, "Status code is not 200.", {
      status,
      statusMessage: statusText,
    });
  }
  const total = readLength(response);
  let loaded = 0;
  const count = (length: number): void => {
    loaded += length;
    if (total > 0) onProgress?.(Math.min(100, (loaded * 100) / total), loaded, total);
  };
  const path = avoidPackageSuffix(target);
  await writeWhole(path, async (draft) => {
    await writeStream(draft, body && readBody(body), { onChunk: count });
    if (total > 0 && loaded !== total) {
      const message = `The server announced ${total} bytes and sent ${loaded}.`;
      throw new CodedError(Codes.HTTP_REQUEST_FAIL, message);
    }
  });
  return path;
}
