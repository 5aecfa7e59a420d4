import {
  type ClipboardEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { decodeEmojiMessage } from "@/components/emoji";
import InputControl from "@/components/input-control";
import { isComposing } from "@/components/keys";
import { showToast } from "@/components/messager";
import SelectBox from "@/components/select-box";
import config from "@/config";
import type { CodeContent } from "@/core/im/chat-message/contents";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import "./chat-send-code.css";

export interface ChatSendCodeHandle {
  /** Returns null if there is no code. The field shows an error from then on. */
  submit(): CodeContent | null;
  getContent(): CodeContent;
}

export interface ChatSendCodePanelProps {
  /** Initial content as JSON. */
  defaultValue?: string;
  ref?: Ref<ChatSendCodeHandle>;
}

const ROWS = 16;
const LONGEST = 20_000;
/** Time in milliseconds until a dialog is shown and can take the focus. */
const SHOWING_TIME = 100;

const toText = (value: unknown): string => (typeof value === "string" ? value : "");

function readContent(json: string): CodeContent {
  let value: unknown;
  try {
    value = json && JSON.parse(json);
  } catch {
    // Start with an empty form if the content isn't valid.
  }
  const { lang, code, name } = Object(value);
  // Decode emoji, which messages store as markers.
  return { lang: toText(lang), code: decodeEmojiMessage(toText(code)), name: toText(name) };
}

/**
 * Indents at the cursor, or the selected lines. Otherwise, the key would move the focus to the button
 * that sends, where the next space would send half the code. It still leaves an empty field.
 */
function indent(event: KeyboardEvent<HTMLTextAreaElement>): void {
  const { currentTarget: field } = event;
  const { selectionStart, selectionEnd, value } = field;
  if (event.key !== "Tab" || event.shiftKey || !value || isComposing(event)) return;
  event.preventDefault();
  const isLines = selectionStart < selectionEnd;
  const start = isLines ? value.slice(0, selectionStart).lastIndexOf("\n") + 1 : selectionStart;
  const lines = `\t${value.slice(start, selectionEnd).replace(/\n(?!$)/g, "\n\t")}`;
  // The browser would cut the end of the lines.
  if (value.length - selectionEnd + start + lines.length > LONGEST) return;
  field.setSelectionRange(start, selectionEnd);
  // Unlike a change of the value, this can be undone.
  document.execCommand("insertText", false, lines);
  if (isLines) field.setSelectionRange(start, start + lines.length);
}

export default function ChatSendCodePanel({ defaultValue = "", ref }: ChatSendCodePanelProps) {
  const [lang] = useLang();
  const [content, setContent] = useState(() => readContent(defaultValue));
  const [isMissing, setMissing] = useState(false);
  const field = useRef<HTMLTextAreaElement>(null);
  const change = (values: Partial<CodeContent>): void => {
    setContent((last) => ({ ...last, ...values }));
    if (values.code) setMissing(false);
  };
  useImperativeHandle(
    ref,
    () => ({
      submit() {
        setMissing(!content.code);
        return content.code ? content : null;
      },
      getContent: () => content,
    }),
    [content],
  );
  useEffect(() => {
    const timer = setTimeout(() => {
      field.current?.focus();
      // Continue kept code at its end.
      field.current?.setSelectionRange(LONGEST, LONGEST);
    }, SHOWING_TIME);
    return () => clearTimeout(timer);
  }, []);
  /** Shows a warning if pasted text is truncated, because the browser truncates it silently. */
  function tellWhatIsCut({ currentTarget, clipboardData }: ClipboardEvent<HTMLTextAreaElement>) {
    const { value, selectionStart, selectionEnd } = currentTarget;
    const pasted = clipboardData.getData("text/plain").replaceAll("\r\n", "\n");
    const length = value.length - (selectionEnd - selectionStart) + pasted.length;
    if (length <= LONGEST) return;
    showToast(lang.format("chat.sendCode.cut", LONGEST), { type: "warning" });
  }
  const languages = [
    { value: "", label: lang.string("chat.sendCode.defaultLanguage") },
    ...(config.ui["chat.sendCode.langs"] ?? []),
  ];
  const placeholder = lang.string("chat.sendCode.content.placeholder");
  return (
    <div className="app-chat-send-code">
      <div className="app-chat-send-code-about">
        <InputControl
          className="app-chat-send-code-name"
          placeholder={lang.string("chat.sendCode.codeName")}
          value={content.name ?? ""}
          onChange={(name) => change({ name })}
        />
        <SelectBox
          className="app-chat-send-code-lang"
          selectProps={{ "aria-label": lang.string("chat.sendCode.defaultLanguage") }}
          value={content.lang ?? ""}
          options={languages}
          onChange={(value) => change({ lang: value })}
        />
      </div>
      <textarea
        className={classes("input -rounded", { error: isMissing })}
        ref={field}
        rows={ROWS}
        maxLength={LONGEST}
        spellCheck={false}
        placeholder={placeholder}
        aria-label={placeholder}
        aria-invalid={isMissing}
        value={content.code}
        onKeyDown={indent}
        onPaste={tellWhatIsCut}
        onChange={(event) => change({ code: event.target.value })}
      />
    </div>
  );
}
