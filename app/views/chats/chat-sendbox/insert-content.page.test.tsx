import "@/platform/testing/bridge";
import { draw as drawView } from "@tests/stage";
import type { JSONContent } from "@tiptap/core";
import { createRef } from "react";
import { expect, test, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import RichTextEditor, { type RichTextEditorHandle } from "@/components/rich-text-editor";
import { sendFilesToChat } from "@/core/im/im-ui/send-files-to-chat";
import { files } from "@/platform/testing/bridge";
import { takeMessage, takePasted } from "./insert-content";

vi.mock("@/core/im/im-ui/send-files-to-chat", { spy: true });

const picture = new File(["x"], "a.png", { type: "image/png" });

function draw(gid: string): RichTextEditorHandle {
  const ref = createRef<RichTextEditorHandle>();
  drawView(<RichTextEditor ref={ref} chat={{ gid, isGroupOrSystem: true }} />);
  if (!ref.current) throw new Error("The editor has no handle.");
  return ref.current;
}

const tell = (document: JSONContent | undefined): string[] =>
  (document?.content ?? []).flatMap(({ type, attrs, content = [] }) =>
    type === "image" ? `<${attrs?.alt}>` : content.map(({ text }) => text ?? ""),
  );

test("text typed after Enter while pictures are loading belongs to the next message", async () => {
  const editor = draw("sent");
  editor.insertText("see");
  takePasted(editor, picture, "sent");
  takePasted(editor, picture, "sent");
  const first = takeMessage(editor);
  editor.insertText("next");
  const second = takeMessage(editor);
  editor.insertText("begun");
  expect(tell(await first)).toEqual(["see", "<a.png>", "<a.png>"]);
  expect(tell(await second)).toEqual(["next"]);
  await userEvent.keyboard("!");
  expect(tell(editor.getJSON())).toEqual(["begun!"]);
});

test("a picture that is inserted during a composition doesn't interrupt it", async () => {
  const editor = draw("composed");
  const session = cdp();
  const compose = (text: string) =>
    session.send("Input.imeSetComposition", { text, selectionStart: 2, selectionEnd: 2 });
  await userEvent.keyboard("see");
  takePasted(editor, picture, "composed");
  editor.insertText(".");
  await compose("ni");
  await new Promise((done) => setTimeout(done, 100));
  await compose("ni hao");
  await session.send("Input.insertText", { text: "你好" });
  await expect.poll(() => tell(editor.getJSON())).toEqual(["see", "<a.png>", ".你好"]);
});

test("files that are pasted together with a folder are sent without it", async () => {
  files.set("/folder", null);
  const createFile = (path: string): File =>
    Object.defineProperty(new File(["x"], path), "path", { value: path });
  const file = createFile("/a.txt");
  const send = vi.mocked(sendFilesToChat).mockResolvedValue();
  const editor = draw("pasted");
  takePasted(editor, createFile("/folder"), "pasted");
  takePasted(editor, file, "pasted");
  await expect.poll(() => send.mock.calls).toEqual([[[file], "pasted"]]);
});
