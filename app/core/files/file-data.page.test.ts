import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { ChatMessage } from "@/core/im/chat-message";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import { md5 } from "@/utils/md5";
import { FileData } from "./file-data";
import { thinReports } from "./files-network";
import { getFileNetworkErrorMessage } from "./files-ui";
import { decodeText } from "./text-encoding";

const user = createUser({ server: "https://chat.firm.com/main", account: "mia" });
Object.assign(user, { id: 5, sessionID: "s3cr3t" });
setCurrentUser(user);

test.each([
  ["report.pdf", {}, ["pdf", "doc", "pdf", "other", "g.pdf"]],
  ["PHOTO.JPG", {}, ["JPG", "image", "image", "image", "g.JPG"]],
  ["notes", {}, ["", "other", undefined, "other", "g."]],
  ["scan.pdf", { messageType: "image" }, ["pdf", "doc", "image", "image", "g.pdf"]],
  ["song.mp3", {}, ["mp3", "media", "audio", "media", "g.mp3"]],
])("extension, category and preview type of %s", (name, about, expected) => {
  const file = new FileData({ gid: "g", name, ...about });
  const { extName, category, previewType, storageType, storageName } = file;
  expect([extName, category, previewType, storageType, storageName]).toEqual(expected);
});

test("the name of a sent file contains accents as people type them", () => {
  const file = FileData.create(new File(["x"], "Tha\u0301ng 5.pdf"));
  expect(file.name).toBe("Th\u00e1ng 5.pdf");
});

test("the addresses of a file and its thumbnail", () => {
  const about = { gid: "g", id: 7, name: "a&b.png", time: 1_700_000_000, hasThumb: true };
  const file = new FileData(about);
  const read = (address: string | null) => {
    const { origin, pathname, searchParams } = new URL(address ?? "");
    return [origin + pathname, Object.fromEntries(searchParams)];
  };
  const common = { time: "1700000000", id: "7", gid: "5", ServerName: "main", preview: "1" };
  expect(file.time).toBe(1_700_000_000_000);
  expect([file.remoteUrl, file.thumbnailRemoteUrl].map(read)).toEqual(
    ["a&b.png", "thumb_a&b.png"].map((fileName) => [
      "https://chat.firm.com:11443/fileDownload",
      { ...common, fileName, sid: md5(`s3cr3t${fileName}`) },
    ]),
  );
  expect(new FileData({ gid: "g" }).remoteUrl).toBeNull();
  expect(new FileData({ url: "https://x/y" }).thumbnailRemoteUrl).toBe("https://x/y");
});

test("a sender can set neither the local path of a file nor its address", () => {
  const content = JSON.stringify({
    ...{ id: 7, name: {}, size: "12", gid: "../../x", type: "text/html" },
    ...{ cachePath: "/etc/passwd", cacheThumbnailPath: "/etc/passwd", hasThumb: 1 },
    ...{ url: "https://evil/", originFile: "data:text/html,x", storageType: "../..", send: true },
  });
  const file = FileData.create(new ChatMessage({ id: 9, contentType: "file", content }));
  expect(file.plain()).toMatchObject({ id: 7, size: 12, hasThumb: true });
  const { name, viewUrl, cachePath, cacheThumbnailPath, storageType, remoteUrl } = file;
  expect({ name, viewUrl, cachePath, cacheThumbnailPath, storageType }).toEqual({
    ...{ name: "", viewUrl: null, cachePath: "", cacheThumbnailPath: "", storageType: "other" },
  });
  expect(remoteUrl).toMatch(/^https:\/\/chat\.firm\.com/);
});

test.each([
  ["a name that the sender has chosen", "/cache/images/g1.png", ""],
  ["a name that contains the server's file id", "/cache/images/7_g1.png", "/cache/images/7_g1.png"],
  ["a path that the user has chosen", "/home/li/plan.png", "/home/li/plan.png"],
])("a stored path of a copy with %s", (_, cacheFilePath, expected) => {
  const content = JSON.stringify({ id: 7, gid: "g1", name: "plan.png" });
  const message = new ChatMessage({ id: 9, contentType: "file", content, cacheFilePath });
  expect(FileData.create(message).cachePath).toBe(expected);
});

test("the record contains a picture that is embedded in its message", () => {
  const picture = { type: "base64", content: "data:image/png;base64,AAAA" };
  const content = JSON.stringify(picture);
  const file = FileData.create(new ChatMessage({ id: 9, contentType: "image", content }));
  expect(file.data).toMatchObject({ ...picture, originFile: picture.content });
  expect(file.plain()).not.toHaveProperty("content");
});

test("each local path becomes a valid address, whatever the file name", () => {
  const file = new FileData({ name: "x", cachePath: "/tmp/50% #1?.png" });
  const shown = new URL(file.viewUrl ?? "");
  expect(decodeURIComponent(shown.pathname)).toBe("/tmp/50% #1?.png");
  expect(file.viewUrl).toBe(shown.href.replaceAll("%20", " "));
  file.setCachePath("/tmp/new.png");
  expect(file.viewUrl).toContain("file:///tmp/new.png?t=");
});

test("if the original of a sent picture was deleted, its copy is shown", () => {
  const original = Object.defineProperty(new File(["x"], "a.png"), "path", { value: "/tmp/a.png" });
  const file = FileData.create(original);
  expect(file.viewUrl).toContain("file:///tmp/a.png");
  file.setCachePath("");
  expect(file.viewUrl).toBeNull();
  file.setCachePath("/cache/a.png");
  expect(file.viewUrl).toContain("file:///cache/a.png");
});

test("a picture keeps its addresses, so that it isn't loaded again at each render", () => {
  let now = 0;
  vi.spyOn(Date, "now").mockImplementation(() => now++);
  const paths = { cachePath: "/tmp/1.png", cacheThumbnailPath: "/tmp/1_thumb.png" };
  const file = new FileData({ name: "1.png", hasThumb: true, ...paths });
  const read = () => [file.viewUrl, file.thumbnailViewUrl];
  const before = read();
  expect(read()).toEqual(before);
  file.setCachePath("/tmp/new_thumb.png", true);
  expect(file.thumbnailViewUrl).toContain("file:///tmp/new_thumb.png?t=");
  vi.restoreAllMocks();
});

test("the progress only increases, up to the expected size, and each step is reported once", () => {
  const file = FileData.create(new File(["0123456789"], "a.txt"));
  expect(file.networking.isUploadFail).toBe(true);
  const heard = vi.fn();
  file.onChange = heard;
  file.networking.startUpload();
  expect(() => file.networking.startDownload()).toThrow("uploading");
  const seen = [4, 2, 4, 99].map((loaded) => {
    file.networking.updateUploadLoaded(loaded);
    return file.networking.progress;
  });
  expect(seen).toEqual([40, 40, 40, 100]);
  file.networking.finishUploadSuccess({ id: 3 });
  expect(heard).toHaveBeenCalledTimes(4);
  expect([file.isOK, file.isInRemote, file.networking.isFail]).toEqual([true, true, false]);
  expect(file.change({ id: 3, name: "a.txt" })).toBe(false);
});

test("a download of unknown size can be completed", () => {
  const file = new FileData({ gid: "g", id: 1 });
  file.networking.startDownload();
  expect(file.networking.isDownloading).toBe(true);
  file.networking.finishDownloadSuccess("/tmp/x");
  expect([file.networking.isDownloading, file.cachePath]).toEqual([false, "/tmp/x"]);
  file.networking.startDownload();
});

test("a failed download isn't explained with the system's own message", () => {
  lang.change("en", { "file.downloadFailed": "failed" });
  const file = new FileData({ gid: "g", name: "a" });
  file.networking.startDownload();
  const error = new Error("EROFS: read-only file system, open '/b/.1.part'");
  file.networking.finishDownloadFail(Object.assign(error, { code: "EROFS" }));
  expect(getFileNetworkErrorMessage(file)).toBe("failed");
});

test("the progress is reported at most once per second", () => {
  let now = 0;
  const passed: number[] = [];
  const report = thinReports(
    (percent) => passed.push(percent),
    () => now,
  );
  for (const [time, percent] of [
    [200, 0],
    [500, 10],
    [1200, 20],
    [2500, 20],
    [2600, 30],
  ] as const) {
    now = time;
    report(percent, 0, 0);
  }
  expect(passed).toEqual([10, 20]);
});

const GBK = [0xc4, 0xe3, 0xba, 0xc3];
const CUT = [...new TextEncoder().encode("消息记录"), 0xe4];
test.each([
  ["UTF-8", [...new TextEncoder().encode("你好")], { text: "你好", isSure: true }],
  ["UTF-8 that ends within a character", CUT, { text: "消息记录\ufffd", isSure: true }],
  ["a few bytes of unknown encoding", GBK, { text: "你好", isSure: false }],
])("detects the encoding of a text: %s", (_, bytes, expected) => {
  expect(decodeText(new Uint8Array(bytes))).toEqual(expected);
});
