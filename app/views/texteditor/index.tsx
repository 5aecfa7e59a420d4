import { useState } from "react";
import Icon from "@/components/icon";
import { showMessager } from "@/components/messager";
import Spinner from "@/components/spinner";
import type { TextWindow } from "@/core/files/files-ui";
import { ChildWindow, followLink, LoadFailure, useText } from "@/views/common/child-page";
import type { TextEditorAPI } from "@/views/common/text-editor-window";
import useLang from "@/views/common/use-lang";
import TextView from "./text-view";
import "./texteditor.css";

declare global {
  interface Window {
    readonly texteditorAPI?: TextEditorAPI;
  }
}

const ICONS = {
  code: "file-code-outline",
  markdown: "mdi-markdown",
  text: "mdi-text-box-outline",
} as const;

const showWarning = (text: string): void => {
  showMessager(text, { type: "warning", backdrop: false });
};

/** Focus the text, so that the keyboard scrolls it. */
const focus = (element: HTMLElement | null): void => element?.focus();

/** Viewer for untrusted text. */
export default function TextEditor() {
  const [lang] = useLang();
  const [{ type = "text", title, codeLang, text }] = useState<Partial<TextWindow>>(
    () => window.texteditorAPI?.textInfo ?? {},
  );
  const loading = useText(text, showWarning);
  const heading = [lang.string("file.preview"), title].filter(Boolean).join(" - ");
  const renderContent = () => {
    if (loading === "failed") return <LoadFailure />;
    if (!loading) return <Spinner />;
    return <TextView type={type} codeLang={codeLang} text={loading.text} />;
  };
  return (
    <ChildWindow title={heading}>
      <header className="app-texteditor-heading">
        {/* Packages can name other types. */}
        <Icon name={ICONS[type] ?? ICONS.text} size={16} className="muted" /> {heading}
      </header>
      <section
        ref={focus}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
        tabIndex={0}
        aria-label={heading}
        className="app-texteditor-content"
        onClickCapture={(event) => followLink(event, window.texteditorAPI?.openUrl)}
      >
        {renderContent()}
      </section>
    </ChildWindow>
  );
}
