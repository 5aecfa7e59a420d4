/**
 * The editor for messages, with text, pictures and mentions. Its content only changes through the
 * user or the methods below.
 */
import { type Content, Editor, type EditorEvents, Extension, type JSONContent } from "@tiptap/core";
import { baseKeymap } from "@tiptap/pm/commands";
import { redo, undo } from "@tiptap/pm/history";
import { keydownHandler } from "@tiptap/pm/keymap";
import {
  AllSelection,
  type EditorState,
  NodeSelection,
  Plugin,
  Selection,
  TextSelection,
} from "@tiptap/pm/state";
import type { EditorView } from "@tiptap/pm/view";
import {
  memo,
  type ReactNode,
  type Ref,
  type RefObject,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react";
import { isComposing } from "@/components/keys";
import type { Chat } from "@/core/im/chat";
import { classes } from "@/utils/html-helper";
import { leaveComposedWord } from "./composed-word";
import { copyDraft, takeCopiedDraft } from "./copied-draft";
import { createExtensions } from "./extensions";
import { insertText } from "./insert-text";
import { indentCode, moveDown, selectLine } from "./lines";
import { openPicture } from "./picture-opener";
import { endMessage, keepPicturePlace, leavePicture, type PicturePlace } from "./picture-place";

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

const SEND_DELAY = 10;
/** Longer documents use `content-visibility`. */
const MANY_PARAGRAPHS = 20;
const LINES = { blockSeparator: "\n" };

const isFormatted = (type: string): boolean => type === "text/html" || type === "text/markhtml";

/**
 * If the editor is focused without a click, the browser places the cursor before the first
 * paragraph, regardless of the reported selection. New text would then precede a pasted picture.
 */
function placeCaret(view: EditorView): void {
  // Another field that has the focus by now would lose its cursor.
  if (!view.hasFocus()) return;
  // Restores the selection, which the browser forgets while a dialog's field has the focus.
  view.focus();
  const selection = getSelection();
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
  if (!anchorNode || !focusNode) return;
  selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
}

function handOverPasted(data: DataTransfer, take: (content: string | File) => unknown): void {
  // Read it now, because later the next keys would precede it if the other program is slow.
  const text = data.getData("text/plain");
  // Spreadsheets copy cells as text and as a picture.
  const hasCells = text !== "" && /<table\b/i.test(data.getData("text/html"));
  for (const item of data.items) {
    const file = isFormatted(item.type) || hasCells ? null : item.getAsFile();
    if (file) take(file);
  }
  if (text) take(text);
}

const KEYS = {
  // The extension for these keys would delete the line break before an empty last line on Delete.
  ...baseKeymap,
  // The browser selects everything.
  "Mod-a": () => false,
  // The standard shortcuts for formats have no effect, because messages are sent as plain text and,
  // for example, the numbers of a list would be lost.
  ...Object.fromEntries(
    [
      ...["b", "B", "i", "I", "e", "Shift-s", "Shift-b", "Shift-7", "Shift-8"],
      ...["Alt-c", "Alt-1", "Alt-2", "Alt-3", "Alt-4", "Alt-5", "Alt-6"],
    ].map((key) => [`Mod-${key}`, () => true]),
  ),
};

/** Handles keys, pasting, dropping and double clicks. Always uses the latest properties. */
function createHostExtension(latest: RefObject<RichTextEditorProps>): Extension {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const sendNow = (): void => {
    clearTimeout(timer);
    timer = undefined;
    latest.current.handleSendButtonClick?.();
  };
  /** Sends before further input, which belongs to the next message. */
  const sendBeforeInput = (): void => {
    if (timer !== undefined) sendNow();
  };
  const send = (): boolean => {
    timer = setTimeout(sendNow, SEND_DELAY);
    return true;
  };
  /** Opens the selected picture on Space, instead of replacing it. */
  const openChosenPicture = ({ selection }: EditorState, { key }: KeyboardEvent): boolean => {
    const isChosen = selection instanceof NodeSelection && selection.node.type.name === "image";
    if (key !== " " || !isChosen) return false;
    openPicture(selection.node.attrs.src, selection.node.attrs.alt);
    return true;
  };
  const handleKeyDown = (view: EditorView, event: KeyboardEvent): boolean => {
    sendBeforeInput();
    if (isComposing(event)) return false;
    if (openChosenPicture(view.state, event)) return true;
    if (event.key === "Enter") leavePicture(view);
    const { sendShortcut = "Enter" } = latest.current;
    const sendKey = sendShortcut.replaceAll("Option", "Alt").replaceAll("+", "-");
    return keydownHandler({ ...KEYS, [sendKey]: send, Tab: indentCode })(view, event);
  };
  const handlePaste = (view: EditorView, event: ClipboardEvent): boolean => {
    const { onPaste } = latest.current;
    const { clipboardData } = event;
    event.preventDefault();
    if (!clipboardData || !onPaste) return true;
    leavePicture(view);
    const draft = takeCopiedDraft(view.state, clipboardData);
    if (draft) view.dispatch(draft.scrollIntoView());
    else handOverPasted(clipboardData, onPaste);
    return true;
  };
  /** Dropped text is pasted at the drop position. Files are handled by the surrounding view. */
  const handleDrop = (view: EditorView, event: DragEvent): boolean => {
    const { dataTransfer, clientX, clientY } = event;
    if (view.dragging || !dataTransfer) return false;
    const text = dataTransfer.files.length === 0 && dataTransfer.getData("text/plain");
    if (!text) return true;
    event.preventDefault();
    const place = view.posAtCoords({ left: clientX, top: clientY });
    if (place) {
      const { doc, tr } = view.state;
      view.dispatch(tr.setSelection(Selection.near(doc.resolve(place.pos))));
    }
    view.focus();
    latest.current.onPaste?.(text);
    return true;
  };
  /** Scrolls to the cursor after a picture has loaded, because its height moves the text. */
  const followLoading = (view: EditorView) => {
    const { dom } = view;
    const showCaret = () => dom.clientHeight > 0 && view.dispatch(view.state.tr.scrollIntoView());
    dom.addEventListener("load", showCaret, true);
    return { destroy: () => dom.removeEventListener("load", showCaret, true) };
  };
  /**
   * The browser applies "Undo" of a menu to the field that was typed in last, which can be another
   * chat's editor or a search box.
   */
  const undoWhereFocused = (view: EditorView) => {
    const handleHistory = (event: InputEvent): void => {
      const command = { historyUndo: undo, historyRedo: redo }[event.inputType];
      const hasFocus = view.hasFocus();
      if (!command || (!hasFocus && event.target !== view.dom)) return;
      event.preventDefault();
      event.stopPropagation();
      if (hasFocus) command(view.state, view.dispatch);
    };
    addEventListener("beforeinput", handleHistory, true);
    return { destroy: () => removeEventListener("beforeinput", handleHistory, true) };
  };
  return Extension.create({
    name: "host",
    onDestroy: () => clearTimeout(timer),
    addProseMirrorPlugins: () => [
      new Plugin({ view: undoWhereFocused }),
      leaveComposedWord(),
      new Plugin({
        view: followLoading,
        props: {
          handleKeyDown,
          handleTextInput(view, _from, _to, text) {
            if (!leavePicture(view)) return false;
            view.dispatch(view.state.tr.insertText(text).scrollIntoView());
            return true;
          },
          handleDOMEvents: {
            mousedown: selectLine,
            keydown: moveDown,
            focus: (view) => queueMicrotask(() => placeCaret(view)),
            beforeinput: sendBeforeInput,
            copy: copyDraft,
            cut: copyDraft,
            paste: handlePaste,
            // The browser adds a file for a dragged picture. The window would offer to send it.
            dragstart: (_view, event) => event.dataTransfer?.items.clear(),
            drop: handleDrop,
          },
          // The editor's own selections leave out a picture at the beginning, and stop at others.
          createSelectionBetween({ state: { doc, selection } }, anchor, head) {
            const length = Math.abs(anchor.pos - head.pos);
            if (length > 0 && length >= doc.content.size - 1) return new AllSelection(doc);
            if (length === 0 || head.parent.inlineContent) return null;
            const next = Selection.findFrom(head, head.pos - selection.head, true);
            return next && TextSelection.between(anchor, next.$head);
          },
          handleDoubleClickOn(_view, _position, node) {
            if (node.type.name !== "image") return false;
            openPicture(node.attrs.src, node.attrs.alt);
            return true;
          },
        },
      }),
    ],
  });
}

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
      createHostExtension(latest),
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

  useImperativeHandle(ref, (): RichTextEditorHandle => {
    const insertContent = (content: Content, options?: InsertOptions): void => {
      const { current: editor } = editorRef;
      if (editor) leavePicture(editor.view);
      editor?.commands.insertContent(content, options);
    };
    return {
      get editor() {
        return editorRef.current;
      },
      clearContent: () => void editorRef.current?.commands.clearContent(true),
      focus: () => editorRef.current?.view.focus(),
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
      insertContent: (content, options) =>
        insertContent(
          typeof content === "string" ? content.replaceAll("\n", "<br />") : content,
          options,
        ),
      insertText(text) {
        const { current: editor } = editorRef;
        if (editor) leavePicture(editor.view);
        editor?.view.dispatch(insertText(editor.state, text).scrollIntoView());
      },
    };
  }, []);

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
