/** Uploads and downloads with progress. Each can be aborted by its key. */
import { CodedError, Codes } from "@/utils/coded-error";
import { isRecord } from "@/utils/is-record";

/** Only called when the total size is known. */
export type OnProgress = (percent: number, loaded: number, total: number) => void;

type BeforeSend = (request: XMLHttpRequest) => void;

/** Running requests. The key is the address of a download or the gid of an uploaded file. */
const running = new Map<string, XMLHttpRequest>();

interface TransferNames {
  readonly key: string | undefined;
  /** Used in error messages. */
  readonly kind: "Download" | "Upload";
}

/** Sends the request and resolves with its response, whatever the status. */
async function run(
  request: XMLHttpRequest,
  body: XMLHttpRequestBodyInit | null,
  { key, kind }: TransferNames,
): Promise<void> {
  if (key) running.set(key, request);
  try {
    await new Promise<void>((resolve, reject) => {
      const fail = (code: string, message: string) => (event: ProgressEvent) =>
        reject(new CodedError(code, message, { event }));
      request.onload = () => resolve();
      request.onerror = fail(Codes.HTTP_REQUEST_FAIL, `${kind} request error.`);
      request.onabort = fail(Codes.HTTP_ABORT, `${kind} request abort.`);
      request.send(body);
    });
  } finally {
    // A later transfer may have replaced the entry.
    if (key && running.get(key) === request) running.delete(key);
  }
}

const reportTo =
  (onProgress: OnProgress) =>
  ({ lengthComputable, loaded, total }: ProgressEvent): void => {
    if (lengthComputable && total > 0) onProgress((100 * loaded) / total, loaded, total);
  };

const checkStatus = ({ status, statusText }: XMLHttpRequest): void => {
  if (status === 200) return;
  throw new CodedError(Codes.HTTP_STATUS_ERROR, "Status code is not 200.", {
    status,
    statusMessage: statusText,
  });
};

/** Downloads into memory. Use `downloadFileWithRequest` for large files. */
export async function downloadFile(
  url: string,
  beforeSend?: BeforeSend,
  onProgress?: OnProgress,
): Promise<Uint8Array> {
  const request = new XMLHttpRequest();
  request.open("GET", url);
  request.responseType = "arraybuffer";
  if (onProgress) request.onprogress = reportTo(onProgress);
  beforeSend?.(request);
  await run(request, null, { key: url, kind: "Download" });
  checkStatus(request);
  const body: unknown = request.response;
  if (!(body instanceof ArrayBuffer) || body.byteLength === 0) {
    throw new CodedError(Codes.EMPTY_FILE_DATA, "File data is empty.");
  }
  return new Uint8Array(body);
}

export interface UploadedFile {
  readonly name: string;
  readonly gid?: string;
  readonly originFile?: Blob | null;
}

export interface UploadOptions {
  readonly beforeSend?: BeforeSend;
  readonly onProgress?: OnProgress;
  /** Sent instead of the file itself. */
  readonly form?: FormData;
}

const DENIED = "user-deny-attach-upload";

/** Returns the `data` of the server's response to an upload. */
function readUploadReply(responseText: string): unknown {
  let reply: unknown;
  try {
    reply = JSON.parse(responseText);
  } catch (error) {
    // The server reports this refusal in an HTML page.
    if (responseText.indexOf(DENIED) > 0) {
      throw new CodedError(Codes.USER_DENY_UPLOAD, "Server denied the request.");
    }
    const message = `Unknown data content: ${responseText}`;
    throw new CodedError(Codes.HTTP_DATA_ERROR, message, { responseText, error });
  }
  if (isRecord(reply) && reply.result === "success" && reply.data) return reply.data;
  const message = `The server returned wrong result: ${responseText}`;
  throw new CodedError(Codes.WRONG_RESULT, message, { responseText });
}

export async function uploadFile(
  file: UploadedFile,
  url: string,
  { beforeSend, onProgress, form }: UploadOptions = {},
): Promise<unknown> {
  const request = new XMLHttpRequest();
  request.open("POST", url);
  request.setRequestHeader("X-FILENAME", encodeURIComponent(file.name));
  if (onProgress) request.upload.onprogress = reportTo(onProgress);
  beforeSend?.(request);
  await run(request, form ?? file.originFile ?? null, { key: file.gid, kind: "Upload" });
  checkStatus(request);
  return readUploadReply(request.responseText);
}

/** Returns whether there was a running transfer. Its promise rejects with HTTP_ABORT. */
function abortTransfer(key: string): boolean {
  const request = running.get(key);
  if (!request || request.readyState < 1 || request.readyState > 3) return false;
  request.abort();
  return true;
}

export const abortDownloadFile = abortTransfer;
export const abortUploadFile = abortTransfer;
