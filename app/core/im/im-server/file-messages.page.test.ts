import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as messager from "@/components/messager";
import { FileData } from "@/core/files/file-data";
import { getFileMenuItems, getImageMenuItems } from "@/core/files/file-menus";
import { filesStore } from "@/core/files/files-store";
import { saveFile } from "@/core/files/files-ui";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import platform from "@/platform";
import { files } from "@/platform/testing/bridge";
import { CodedError, Codes } from "@/utils/coded-error";
import { setDebugLogLevel } from "@/utils/debug";
import { sendFileBroadcastChatMessage, sendFileMessage, sendImageMessage } from "./file-messages";

vi.mock("@/components/messager", { spy: true });
setDebugLogLevel(0);
lang.change("en", {
  "error.UPLOAD_FILE_IS_ZERO_SIZE": "empty",
  "error.UPLOAD_FILE_IS_TOO_LARGE": "over {0}",
  "error.CANNOT_HANDLE_IMAGE": "no picture",
  "error.USER_DENY_UPLOAD": "denied",
  "file.uploadFailed": "failed",
  "file.rtc.unreadable": "can't read {0}",
  "chat.blockedCommitterTip": "closed",
  "chat.message.notification.file.reciveDone": "{0} is here",
  "chat.message.notification.file.cancelSend": "{0} stopped {1}",
});

const { net, dialog } = platform.modules;
const LIMIT = 50_000;
interface Request {
  readonly method: string;
  readonly params: [{ contentType: string; content: string }[]];
}

/** Returns the sent messages with content type and content. */
const sent = () =>
  vi.mocked(socket.sendAndListen).mock.calls.flatMap(([request]) => {
    const { method, params } = request as unknown as Request;
    if (method !== "messageSend") return [];
    return params[0].map(({ contentType, content }) => [contentType, content] as const);
  });
const notices = () => vi.mocked(messager.showToast).mock.calls.map(([text]) => text);

async function paint(size: number, type = "image/png"): Promise<File> {
  const canvas = new OffscreenCanvas(4, 2);
  canvas.getContext("2d");
  const picture = await canvas.convertToBlob();
  // Data after the end of a picture is ignored.
  return new File([picture, new Uint8Array(size - picture.size)], "a.png", { type });
}

beforeEach(async () => {
  vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
  vi.spyOn(socket, "sendAndListen").mockResolvedValue(undefined as never);
  vi.spyOn(net, "uploadFile").mockResolvedValue({ id: 7, time: 1_700_000_000 });
  const user = await enter();
  user.uploadFileSize = LIMIT;
  list({ gid: "a" });
});
afterEach(async () => {
  vi.restoreAllMocks();
  vi.clearAllMocks();
  await leave();
});

test.each([
  [10_239, "base64", 0],
  [10_240, "image/png", 1],
])("a picture of %i bytes is sent as %s", async (size, type, uploads) => {
  await sendImageMessage(await paint(size), getChat("a"));
  const [[contentType, content] = []] = sent();
  expect(contentType).toBe("image");
  expect(JSON.parse(content ?? "")).toMatchObject({ type, width: 4, height: 2, send: true });
  expect(net.uploadFile).toHaveBeenCalledTimes(uploads);
});

const broken = () => new File([new Uint8Array(20_000)], "a.png", { type: "image/png" });
test.each([
  ["empty files", sendFileMessage, () => new File([], "a.txt"), ["empty"], 0],
  ["a file above the size limit", sendFileMessage, () => paint(LIMIT + 1), ["over 48.83KB"], 0],
  ["an invalid picture", sendImageMessage, broken, ["no picture"], 0],
  ["an invalid picture, which is still sent as a file", sendFileMessage, broken, ["no picture"], 1],
])(
  "an error is shown for content that can't be sent: %s",
  async (_, send, create, texts, count) => {
    await send(await create(), getChat("a"));
    expect(notices()).toEqual(texts);
    await expect.poll(sent).toHaveLength(count);
  },
);

test.each([
  [new CodedError(Codes.USER_DENY_UPLOAD), ["failed (denied)"]],
  [new CodedError(Codes.HTTP_ABORT), []],
])("the server refuses the file at the end of the upload: %s", async (error, texts) => {
  vi.mocked(net.uploadFile).mockRejectedValue(error);
  await sendFileMessage(new File(["x"], "a.txt"), getChat("a"));
  expect([notices(), sent()]).toEqual([texts, []]);
  const [file] = filesStore.getChatUploadingFiles("a");
  const items = file ? getFileMenuItems(file) : [];
  expect(items.map(({ key }) => key)).toEqual(["reupload", "dismiss"]);
  vi.mocked(net.uploadFile).mockResolvedValue({ id: 7 });
  vi.mocked(messager.showToast).mockClear();
  // A double click.
  items[0]?.onClick();
  items[0]?.onClick();
  await vi.waitFor(() => expect(sent()).toHaveLength(1));
  expect(notices()).toEqual([]);
  expect(filesStore.getChatUploadingFiles("a")).toEqual([]);
});

test("a file that changes during its upload is named instead of the network", async () => {
  vi.mocked(net.uploadFile).mockRejectedValue(new CodedError(Codes.HTTP_REQUEST_FAIL));
  const changed = new File(["x"], "a.txt");
  vi.spyOn(changed, "slice").mockImplementation(() => {
    throw new DOMException("The file has changed.", "NotReadableError");
  });
  await sendFileMessage(changed, getChat("a"));
  expect(notices()).toEqual(["can't read a.txt"]);
});

test("a file whose upload ends after a change of account isn't sent", async () => {
  const chat = getChat("a");
  vi.mocked(net.uploadFile).mockImplementation(async () => {
    await leave();
    await enter();
    list({ gid: "a" });
    return { id: 7 };
  });
  await sendFileMessage(new File(["x"], "a.txt"), chat);
  await sendImageMessage(await paint(20_000), chat);
  expect(sent()).toEqual([]);
});

test("an error is shown if the chat was closed during the upload", async () => {
  vi.mocked(net.uploadFile).mockImplementation(async () => {
    getChat("a").$set("committers", "2");
    return { id: 7 };
  });
  await sendFileMessage(new File(["x"], "a.txt"), getChat("a"));
  await vi.waitFor(() => expect(notices()).toEqual(["closed"]));
});

test.each([
  [{ type: "cancelSend", fileName: "a `b`.txt" }, "[@Mia](@#1) stopped `` a `b`.txt(2.00KB) ``"],
  [
    { type: "reciveDone", fileName: "a.txt", gid: "g" },
    "[`a.txt(2.00KB)`](krt://showFileInExplorer/g) is here",
  ],
  [
    { type: "reciveDone", fileName: "a`](b", gid: "g" },
    "[a\\`\\]\\(b\\(2\\.00KB\\)](krt://showFileInExplorer/g) is here",
  ],
] as const)("status messages about direct transfers: %j", async (about, text) => {
  getCurrentUser()?.$set("realname", "Mia");
  await sendFileBroadcastChatMessage({ ...about, chat: "a", fileSize: 2048 });
  expect(sent()).toEqual([["plain", text]]);
});

test("the actions for a received file", async () => {
  const file = new FileData({ gid: "g", id: 3, name: "a.docx", size: 2, send: true, senderId: 2 });
  filesStore.store(file);
  expect(getFileMenuItems(file).map(({ key }) => key)).toEqual(["download"]);

  vi.spyOn(dialog, "showSaveDialog").mockResolvedValueOnce(null).mockResolvedValue("/docs/a.docx");
  vi.spyOn(net, "downloadFile").mockImplementation(async (_, moved) => {
    files.set("/docs/a.docx", new Uint8Array([1, 2]));
    moved.setCachePath(moved.userSavePath ?? "");
    return moved;
  });
  expect([await saveFile("g"), await saveFile("g")]).toEqual([null, "/docs/a.docx"]);
  expect(net.downloadFile).toHaveBeenCalledOnce();
  expect(getFileMenuItems(file).map(({ key }) => key)).toEqual(["open", "open-folder", "download"]);
  files.delete("/docs/a.docx");
  expect(await file.checkCachePath()).toBe(false);
  expect(getFileMenuItems(file).map(({ key }) => key)).toEqual(["download"]);
  expect(getFileMenuItems(new FileData({ ...file.data, send: 0 }))).toEqual([]);
});

test("callers can offer a preview for files without a viewer", async () => {
  const onRequestPreview = vi.fn();
  const file = new FileData({ gid: "g", name: "a.zip", send: true });
  const getItems = (canPreview: boolean) =>
    getFileMenuItems(file, { canPreview: () => canPreview, onRequestPreview });
  expect(getItems(false)).toEqual([]);
  getItems(true)[0]?.onClick();
  await vi.waitFor(() => expect(onRequestPreview).toHaveBeenCalledWith(file));
});

test("a picture that is embedded in its message isn't downloaded", () => {
  const content = "data:image/png;base64,AAAA";
  const about = { gid: "p", type: "base64", messageType: "image", originFile: content };
  const items = getImageMenuItems(about);
  expect(items.map(({ id }) => id)).toEqual(["copy-image", "save-image"]);
  expect(items.some(({ disabled }) => disabled)).toBe(false);
});
