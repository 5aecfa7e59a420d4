/** Send box of a chat. Its content is kept until the chat has accepted it. */
import type { EditorEvents } from "@tiptap/core";
import {
  type MouseEvent,
  memo,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import Button from "@/components/button";
import { showToast } from "@/components/messager";
import replaceable from "@/components/replaceable";
import RichTextEditor, { type RichTextEditorHandle } from "@/components/rich-text-editor";
import { ChatMenuType } from "@/constants";
import { showContextMenu } from "@/core/context-menu";
import { events } from "@/core/events";
import type { Chat } from "@/core/im/chat";
import { isOpenedActiveChat, setActiveChat } from "@/core/im/chat-active-state";
import { updateChatSendboxStatus } from "@/core/im/im-chat-typing";
import {
  emitChatSendboxFocus,
  onSendContentToChat,
  type SendBoxPayload,
} from "@/core/im/send-box-bridge";
import { perform } from "@/core/server/perform";
import { classes } from "@/utils/html-helper";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";
import useLang from "@/views/common/use-lang";
import { useAllUserConfig } from "@/views/common/use-user-config";
import "./chat-sendbox.css";
import ChatSendboxToolbar from "@/views/chats/chat-sendbox-toolbar";
import { readDraft } from "./draft";
import { insertPushed, takeMessage, takePasted } from "./insert-content";
import { openDraft, type SendBoxDraft } from "./kept-draft";
import { previewDraft } from "./preview-draft";
import { sendDraft } from "./send-draft";
import useSendboxFocus, { takesFocus } from "./use-sendbox-focus";
import useSendboxPlaceholder from "./use-sendbox-placeholder";

export interface ChatSendboxProps {
  chat: Chat;
  className?: string;
  /** Maximum number of suggestions for a mention. */
  maxMentionSuggestionCount?: number;
}

function showSendMenu(event: MouseEvent, chat: Chat): void {
  const position = { direction: "top-left" };
  showContextMenu("chat.sendbox.sendButton", { event, chat, options: { position } });
}

function SendBox({ chat, className, maxMentionSuggestionCount = 20 }: ChatSendboxProps) {
  const { gid } = chat;
  const [lang] = useLang();
  const hotkey = useAllUserConfig()?.sendMessageHotkey || "Enter";
  const placeholder = useSendboxPlaceholder(chat, lang);
  const [isEmpty, setEmpty] = useState(true);
  const boxRef = useRef<HTMLDivElement>(null);
  const editorRef = useRef<RichTextEditorHandle>(null);
  const draftRef = useRef<SendBoxDraft>(null);

  /** @param isPushed another module has sent the content, so the chat opens in any case */
  async function send(isPushed = false): Promise<void> {
    const { current: editor } = editorRef;
    const document = editor && (await takeMessage(editor));
    if (!document) return;
    const draft = readDraft(document);
    // On a slow computer, the user may have left the chat since pressing the key.
    if (isPushed || isOpenedActiveChat(gid)) {
      editor.focus();
      setActiveChat(gid, { menu: ChatMenuType.recents });
    }
    const refusal = await sendDraft(draft, chat);
    if (!refusal) return;
    const text = refusal instanceof Error ? refusal.message : lang.error(refusal);
    showToast(text, { type: "danger" });
  }

  const preview = useCallback((): void => {
    const { current: editor } = editorRef;
    const document = editor?.getJSON();
    if (!editor || !document) return;
    void perform(() => previewDraft(readDraft(document), chat, editor.focus));
  }, [chat]);

  const takePushed = useEffectEvent(async (payload: SendBoxPayload | null | undefined) => {
    const { current: editor } = editorRef;
    if (!payload || !editor) return;
    if (payload.clear) editor.clearContent();
    await insertPushed(editor, payload);
    editor.focus();
    if (payload.send) await send(true);
  });

  useLayoutEffect(() => {
    const { current: editor } = editorRef;
    if (!editor) return undefined;
    const draft = openDraft(gid, editor, () => setEmpty(false));
    draftRef.current = draft;
    return draft.close;
  }, [gid]);

  useEffect(() => {
    const id = onSendContentToChat(gid, (payload) => takePushed(payload));
    return () => events.off(id);
  }, [gid]);
  useSendboxFocus(gid, boxRef, editorRef);

  function follow({ editor }: EditorEvents["update"]): void {
    setEmpty(editor.isEmpty);
    draftRef.current?.change();
    if (chat.isOne2One) updateChatSendboxStatus(chat, !editor.isEmpty);
  }

  const hint = `${lang.string("chat.sendbox.toolbar.send")} (${hotkey} - ${lang.string("chat.sendbox.toolbar.changeHotkeyTip")})`;
  return (
    <div ref={boxRef} className={classes("app-chat-sendbox", className)}>
      <ChatSendboxToolbar
        chatGid={gid}
        sendButtonDisabled={isEmpty}
        onPreviewButtonClick={preview}
      />
      <RichTextEditor
        ref={editorRef}
        chat={chat}
        className="app-chat-sendbox-editor"
        placeholder={placeholder}
        showPlaceholder={isEmpty}
        sendShortcut={hotkey}
        maxMentionSuggestionCount={maxMentionSuggestionCount}
        autofocus={takesFocus()}
        handleSendButtonClick={() => send()}
        onUpdate={follow}
        onFocus={() => emitChatSendboxFocus(gid, editorRef.current?.getText())}
        onPaste={(content) => editorRef.current && takePasted(editorRef.current, content, gid)}
        slotAfter={
          <Button
            className={classes("app-chat-sendbox-send-btn iconbutton hint--top-left", {
              muted: isEmpty,
              primary: !isEmpty,
            })}
            icon="mdi-keyboard-return"
            data-hint={hint}
            onClick={() => send()}
            onContextMenu={(event) => showSendMenu(event, chat)}
          />
        }
      />
    </div>
  );
}

/**
 * Keeps the typed text when the chat's record is replaced. Each login creates a new send box, because
 * another account can have a chat with the same gid, and another window can change the draft.
 */
const ChatSendbox = (props: ChatSendboxProps) =>
  useUserVerified() && <SendBox key={props.chat.gid} {...props} />;

export default replaceable("views/chats/ChatSendbox", memo(ChatSendbox));
