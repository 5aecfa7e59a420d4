import { useEffect, useRef, useState } from "react";
import Avatar from "@/components/avatar";
import Button from "@/components/button";
import { avatarOf, type SampleSet, useNames } from "@/components/samples";
import RichTextEditor, { type RichTextEditorHandle } from ".";
import { registerMentionSource } from "./mention-source";

const PICTURE =
  "data:image/svg+xml;base64,PHN2ZyB4bWxucz0iaHR0cDovL3d3dy53My5vcmcvMjAwMC9zdmciIHdpZHRoPSIzMjAiIGhlaWdodD0iMjAwIj48cmVjdCB3aWR0aD0iMTAwJSIgaGVpZ2h0PSIxMDAlIiBmaWxsPSIjMGQ2ODgwIi8+PC9zdmc+";
const DRAFT =
  '<p>英文版我 16:00 前过一遍。<span data-type="mention" data-id="Aoife Brennan" data-label="Aoife Brennan">@Aoife Brennan</span> 第二段统一译成“回滚窗口”，可以吗？</p>';

function SampleAvatar({ memberID }: { memberID: number }) {
  return <Avatar {...avatarOf(useNames()[memberID] ?? "")} />;
}

function SampleEditor({ content, isGroup = true }: { content?: string; isGroup?: boolean }) {
  const names = useNames();
  const editor = useRef<RichTextEditorHandle>(null);
  const [empty, setEmpty] = useState(!content);
  const [sent, setSent] = useState("");
  useEffect(() => {
    const people = names.map((displayName, id) => ({ id, displayName }));
    const matches = ({ displayName }: { displayName: string }, query: string) =>
      displayName.toLowerCase().includes(query.toLowerCase());
    registerMentionSource({
      getRecent: () => people,
      loadRecent: async () => {},
      search: async (query) => people.filter((person) => matches(person, query)),
      matches,
      Avatar: SampleAvatar,
    });
  }, [names]);
  const send = () => {
    if (editor.current?.isEmpty()) return;
    setSent(editor.current?.getText() ?? "");
    editor.current?.clearContent();
  };
  return (
    <>
      <div className="kit-editor">
        <RichTextEditor
          ref={editor}
          chat={{ gid: isGroup ? "group" : "1&2", isGroupOrSystem: isGroup }}
          autofocus={false}
          placeholder="发送消息 (Markdown)"
          showPlaceholder={empty}
          content={content ?? ""}
          handleSendButtonClick={send}
          onUpdate={({ editor: { isEmpty } }) => setEmpty(isEmpty)}
          onPaste={(pasted) => typeof pasted === "string" && editor.current?.insertText(pasted)}
          slotAfter={<Button icon="keyboard-return" title="发送" onClick={send} />}
        />
      </div>
      <output>{sent}</output>
    </>
  );
}

export default {
  title: "Editor",
  samples: {
    empty: { title: "Empty", wide: true, draw: () => <SampleEditor /> },
    draft: {
      title: "With a mention and a picture",
      wide: true,
      draw: () => <SampleEditor content={`${DRAFT}<img src="${PICTURE}" alt="a.svg"><p></p>`} />,
    },
    private: { title: "One to one", wide: true, draw: () => <SampleEditor isGroup={false} /> },
  },
} satisfies SampleSet;
