/*
 * Tests the hooks for chat files, uploads and message files together, in one mounted component.
 * Each test starts with an account that has two chats with one file message each. The test then
 * changes the stores directly and waits until the page shows the result, which proves that the
 * hooks notice changes without a new render from outside.
 */
import "@/platform/testing/bridge";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FileData } from "@/core/files/file-data";
import { dismissUploadFailedFile } from "@/core/files/files-network";
import { filesStore } from "@/core/files/files-store";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { setDebugLogLevel } from "@/utils/debug";
import useMessageFile from "@/views/files/use-message-file";
import useChatFiles, { useUploadingFiles } from ".";

setDebugLogLevel(0);

beforeEach(async () => {
  await enter();
  list({ gid: "a" }, { gid: "b" });
  // ID 1 gives message "m1" with file "f1", named "1.txt" and 10 bytes long.
  const file = (id: number, cgid: string) => ({
    ...{ id, index: id, cgid, contentType: "file", user: 2, gid: `m${id}`, date: id * 1e9 },
    content: JSON.stringify({ id, gid: `f${id}`, name: `${id}.txt`, size: 10, send: true }),
  });
  chatMessagesStore.store([file(1, "a"), file(2, "b")]);
  // Writes the messages out before the test begins, since useChatFiles loads its files from the
  // database.
  await chatMessagesStore.unsaved.flush();
});
afterEach(leave);

/**
 * Shows the chat's files, its uploads and the progress of the message's file, separated by bars.
 * An empty list leaves its place blank.
 */
function Files({ cgid, message }: { cgid: string; message: ChatMessage }) {
  const names = (files: readonly FileData[]) => files.map(({ name }) => name).join();
  const progress = useMessageFile(message)?.networking.progress;
  return `${names(useChatFiles(cgid))} | ${names(useUploadingFiles(cgid))} | ${progress}`;
}

test("shows a chat's files and the progress of its uploads", async () => {
  const root = createRoot(document.body.appendChild(document.createElement("div")));
  // Repeats the check until it passes, because store changes reach the page with a delay.
  const shows = (text: string) =>
    vi.waitFor(() => expect(document.body.lastElementChild?.textContent).toBe(text));
  const message = chatMessagesStore.peekCacheItem(1);
  if (!message) throw new Error("The message is missing.");
  root.render(<Files cgid="a" message={message} />);
  await shows("1.txt |  | 100");
  const own = FileData.create(new File(["x"], "own.txt"));
  // The chat must be set before the file is stored, because the hook ignores changes to files of
  // other chats.
  own.change({ gid: "own", cgid: "a" });
  filesStore.store(own);
  await shows("1.txt | own.txt | 100");
  const received = filesStore.getFile("f1");
  received?.networking.startDownload();
  // 4 of 10 bytes make the expected 40 percent.
  received?.networking.updateDownloadLoaded(4);
  await shows("1.txt | own.txt | 40");
  dismissUploadFailedFile("own");
  await shows("1.txt |  | 40");
  // Only the chat changes. The lists switch to chat "b", while the progress stays at 40 because
  // the message is the same.
  root.render(<Files cgid="b" message={message} />);
  await shows("2.txt |  | 40");
  // Ends the subscriptions before the account is left in `afterEach`.
  root.unmount();
});
