/**
 * The editor for messages, with text, pictures and mentions. Its content only changes through the
 * user or the methods below.
 */
import { type Content, Editor, type EditorEvents, Extension, type JSONContent } from "@tiptap/core";
import type { EditorState } from "@tiptap/pm/state";
import {
  memo,
  type ReactNode,
  type Ref,
  type RefObject,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react";
import type { Chat } from "@/core/im/chat";
import { classes } from "@/utils/html-helper";
import { leaveComposedWord } from "./composed-word";
import { focusAtCursor, keepCursor } from "./cursor";
import { createExtensions } from "./extensions";
import { insertText } from "./insert-text";
import { handleKeys } from "./keys";
import { handlePaste } from "./paste";
import { openPictures } from "./picture-opener";
import {
  endMessage,
  keepPicturePlace,
  keepSelectedPicture,
  leavePicture,
  type PicturePlace,
} from "./picture-place";
import { undoWhereFocused } from "./undo";

type InsertOptions = Parameters<Editor["commands"]["insertContent"]>[1];

/** Methods of the editor. They do nothing while it isn't mounted. */
export interface RichTextEditorHandle {
  readonly editor: Editor | null;
  clearContent(): void;
  focus(): void;
  getJSON(): JSONContent | undefined;
  getHTML(): string | undefined;
  /** Returns the text with "@name" for mentions. */
  getText(): string | undefined;
  isEmpty(): boolean | undefined;
  /** Inserts a picture in its own paragraph. */
  setImage(src: string, alt?: string): void;
  /** Remembers the cursor position for pictures that are still being read. */
  keepPicturePlace(): PicturePlace | undefined;
  /**
   * Ends the current message while pictures are still being read. The returned function removes
   * that message and keeps text that was typed later.
   */
  endMessage(): (() => JSONContent | undefined) | undefined;
  /** Parses texts as HTML. Use `insertText` for untrusted texts. */
  insertContent(content: Content, options?: InsertOptions): void;
  /** Inserts plain text. */
  insertText(text: string): void;
}

export interface RichTextEditorProps {
  chat: Pick<Chat, "gid" | "isGroupOrSystem">;
  content?: Content;
  className?: string;
  placeholder?: string;
  showPlaceholder?: boolean;
  /** The shortcut for sending, such as "Ctrl+Enter". */
  sendShortcut?: string;
  handleSendButtonClick?: () => unknown;
  maxMentionSuggestionCount?: number;
  autofocus?: boolean;
  /** Receives pasted content, which the editor doesn't insert itself. */
  onPaste?: (content: string | File) => unknown;
  onUpdate?: (props: EditorEvents["update"]) => unknown;
  onFocus?: (props: EditorEvents["focus"]) => unknown;
  onBlur?: (props: EditorEvents["blur"]) => unknown;
  /** Shown after the editor. */
  slotAfter?: ReactNode;
  ref?: Ref<RichTextEditorHandle>;
}

/** Longer documents use `content-visibility`. */
const MANY_PARAGRAPHS = 20;
const LINES = { blockSeparator: "\n" };

function createEditor(element: HTMLElement, latest: RefObject<RichTextEditorProps>): Editor {
  return new Editor({
    element: { mount: element },
    injectCSS: false,
    content: latest.current.content ?? "",
    enableInputRules: false,
    enablePasteRules: false,
    enableCoreExtensions: { delete: false, keymap: false },
    coreExtensionOptions: { clipboardTextSerializer: LINES },
    extensions: [
      ...createExtensions({
        get chat() {
          return latest.current.chat;
        },
        get limit() {
          return latest.current.maxMentionSuggestionCount;
        },
      }),
      // The last extension receives keys first, except for the mention list.
      Extension.create({
        name: "host",
        addProseMirrorPlugins: () => [
          undoWhereFocused(),
          leaveComposedWord(),
          keepCursor(),
          handlePaste(latest),
          openPictures(),
          keepSelectedPicture(),
          handleKeys(latest),
        ],
      }),
    ],
    editorProps: {
      attributes({ doc }: EditorState) {
        const { className, placeholder, showPlaceholder } = latest.current;
        return {
          class: classes("rich-text-editor", className, {
            "show-placeholder": Boolean(showPlaceholder),
            long: doc.childCount > MANY_PARAGRAPHS,
          }),
          ...(placeholder && { placeholder, "aria-label": placeholder }),
          "aria-multiline": "true",
          spellcheck: "false",
        };
      },
    },
    onUpdate: (props) => latest.current.onUpdate?.(props),
    onFocus: (props) => latest.current.onFocus?.(props),
    onBlur: (props) => latest.current.onBlur?.(props),
  });
}

function ChatEditor({ ref, ...props }: RichTextEditorProps) {
  const { className, placeholder, showPlaceholder, slotAfter } = props;
  const fieldRef = useRef<HTMLDivElement>(null);
  const editorRef = useRef<Editor>(null);
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  useLayoutEffect(() => {
    if (!fieldRef.current) return;
    const editor = createEditor(fieldRef.current, latest);
    editorRef.current = editor;
    if (latest.current.autofocus ?? true) {
      editor.commands.setTextSelection(editor.state.doc.content.size);
      editor.view.focus();
    }
    return () => {
      editorRef.current = null;
      editor.destroy();
    };
  }, []);
  // The editor's attributes are computed from these properties.
  useLayoutEffect(() => {
    const { current: editor } = editorRef;
    editor?.view.updateState(editor.state);
  }, [className, placeholder, showPlaceholder]);

  useImperativeHandle(
    ref,
    (): RichTextEditorHandle => ({
      get editor() {
        return editorRef.current;
      },
      clearContent: () => void editorRef.current?.commands.clearContent(true),
      focus: () => editorRef.current && focusAtCursor(editorRef.current.view),
      getJSON: () => editorRef.current?.getJSON(),
      getHTML: () => editorRef.current?.getHTML(),
      getText: () => editorRef.current?.getText(LINES),
      isEmpty: () => editorRef.current?.isEmpty,
      setImage(src, alt) {
        const { current: editor } = editorRef;
        if (!editor) return;
        editor.view.focus();
        const place = keepPicturePlace(editor);
        place.insert(src, alt);
        place.release();
      },
      keepPicturePlace: () => (editorRef.current ? keepPicturePlace(editorRef.current) : undefined),
      endMessage: () => (editorRef.current ? endMessage(editorRef.current) : undefined),
      insertContent(content, options) {
        const { current: editor } = editorRef;
        if (editor) leavePicture(editor.view);
        const shown = typeof content === "string" ? content.replaceAll("\n", "<br />") : content;
        editor?.commands.insertContent(shown, options);
      },
      insertText(text) {
        const { current: editor } = editorRef;
        if (editor) leavePicture(editor.view);
        editor?.view.dispatch(insertText(editor.state, text).scrollIntoView());
      },
    }),
    [],
  );

  return (
    <>
      <div ref={fieldRef} />
      {slotAfter}
    </>
  );
}

/** Each chat has its own editor. A new record of the same chat doesn't reset it. */
const RichTextEditor = (props: RichTextEditorProps) => (
  <ChatEditor key={props.chat.gid} {...props} />
);

export default memo(RichTextEditor);
