import type { CreateElement } from "./dialog-page";
import type { FileQuestion } from "./file-question";

export interface FolderView {
  path: string;
  /** Names of folders end with a slash. */
  names: string[];
  /** Says why the last choice wasn't accepted, and about which file. */
  note: { reason: "exists" | "missing"; name: string } | null;
}

export interface FileChoice {
  /** Relative to the folder. */
  names: string[];
  /** Whether a folder was opened, not chosen. */
  isOpening: boolean;
}

interface FilePage {
  size: { width: number; height: number };
  /** Shows a folder. Resolves with null if the user cancels. */
  ask(folder: FolderView): Promise<FileChoice | null>;
}

/** Its source text is injected into the dialog's page, so it can only use its arguments. */
export function fillFilePage(view: FileQuestion, create: CreateElement): FilePage {
  const english = {
    open: "Open",
    save: "Save",
    cancel: "Cancel",
    exists: "“{name}” already exists. Save again to replace it.",
    missing: "“{name}” doesn’t exist.",
  };
  const languages: Record<string, typeof english> = {
    "zh-cn": {
      open: "打开",
      save: "保存",
      cancel: "取消",
      exists: "“{name}”已存在。再次保存将替换它。",
      missing: "“{name}”不存在。",
    },
    "zh-tw": {
      open: "開啟",
      save: "儲存",
      cancel: "取消",
      exists: "「{name}」已存在。再次儲存會取代它。",
      missing: "「{name}」不存在。",
    },
    ja: {
      open: "開く",
      save: "保存",
      cancel: "キャンセル",
      exists: "「{name}」は既にあります。もう一度保存すると置き換えます。",
      missing: "「{name}」がありません。",
    },
    vi: {
      open: "Mở",
      save: "Lưu",
      cancel: "Hủy",
      exists: "“{name}” đã tồn tại. Lưu lần nữa để thay thế.",
      missing: "“{name}” không tồn tại.",
    },
  };
  const texts = languages[document.documentElement.lang.toLowerCase()] ?? english;
  const isSaving = view.kind === "save";

  let finish: (choice: FileChoice | null) => void = () => {};
  const awaitChoice = () =>
    new Promise<FileChoice | null>((resolve) => {
      finish = resolve;
    });
  /** Already possible while the first folder is being read. */
  let firstChoice: Promise<FileChoice | null> | null = awaitChoice();
  const path = create("p", {});
  const list = create("select", { size: 2, multiple: view.isMultiple });
  const field = create("input", { type: "text", value: view.name, hidden: !isSaving });
  const note = create("p", { className: "note" });
  const choose = (isOpening: boolean) => {
    const names = isSaving && !isOpening ? [field.value.trim()] : [];
    if (names.length === 0) names.push(...[...list.selectedOptions].map(({ value }) => value));
    finish({ names, isOpening });
  };
  const cancel = () => finish(null);

  list.ondblclick = () => choose(true);
  list.onchange = () => {
    if (isSaving && !list.value.endsWith("/")) field.value = list.value;
  };
  // Neither a held key nor the second click of two may confirm that a file is replaced.
  document.onkeydown = (event) => {
    if (event.repeat) return;
    if (event.key === "Escape") cancel();
    else if (event.key === "Enter" && !(event.target instanceof HTMLButtonElement))
      choose(event.target === list);
  };
  document.oncontextmenu = (event) => event.preventDefault();
  // Closing the window counts as cancelling. The main process closes it after reading the answer.
  window.onbeforeunload = (event) => {
    event.preventDefault();
    cancel();
  };

  const label = view.accept || (isSaving ? texts.save : texts.open);
  const buttons = [
    create("button", { textContent: texts.cancel, onclick: cancel }),
    create("button", {
      textContent: label,
      className: "primary",
      onclick: ({ detail }) => detail < 2 && choose(false),
    }),
  ];
  const footer = create("footer", {}, ...buttons);
  const main = create("main", { className: "files" }, path, list, field, note, footer);
  document.title = view.title || label;
  document.body.replaceChildren(main);
  (isSaving ? field : list).focus();
  const { width, height } = main.getBoundingClientRect();
  return {
    size: { width: Math.ceil(width), height: Math.ceil(height) },
    ask: (folder) => {
      path.textContent = folder.path;
      list.replaceChildren(
        ...["../", ...folder.names].map((value) => create("option", { value, textContent: value })),
      );
      const { reason, name = "" } = folder.note ?? {};
      note.textContent = reason ? texts[reason].replace("{name}", () => name) : "";
      (isSaving ? field : list).focus();
      const choice = firstChoice ?? awaitChoice();
      firstChoice = null;
      return choice;
    },
  };
}
