import { centreOf, moveMouse, pressMouse, releaseMouse } from "@tests/mouse";
import { draw as drawView, stage } from "@tests/stage";
import { createRef } from "react";
import { beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { cdp, userEvent } from "vitest/browser";
import { loadLanguage } from "@/core/lang";
import RichTextEditor, { type RichTextEditorHandle, type RichTextEditorProps } from ".";
import { collectLeaves } from "./document-leaves";
import { type Mentionable, registerMentionSource } from "./mention-source";
import { registerPictureOpener } from "./picture-opener";
import "@/style/index.css";

const GROUP = { gid: "group", isGroupOrSystem: true };

const ref = createRef<RichTextEditorHandle>();
const send = vi.fn();

beforeEach(() => void send.mockClear());

function draw(props: Partial<RichTextEditorProps> = {}): RichTextEditorHandle {
  drawView(<RichTextEditor ref={ref} chat={GROUP} handleSendButtonClick={send} {...props} />);
  if (!ref.current) throw new Error("The editor has no handle.");
  return ref.current;
}

const field = () => stage.querySelector(".rich-text-editor") as HTMLElement;
const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

function paste(items: readonly (File | readonly [type: string, text: string])[]): void {
  const clipboardData = new DataTransfer();
  for (const item of items) {
    if (item instanceof File) clipboardData.items.add(item);
    else clipboardData.items.add(item[1], item[0]);
  }
  const options = { clipboardData, bubbles: true, cancelable: true };
  field().dispatchEvent(new ClipboardEvent("paste", options));
}

const paragraph = (...content: object[]) =>
  content.length > 0 ? { type: "paragraph", content } : { type: "paragraph" };
const text = (content: string) => ({ type: "text", text: content });
const hardBreak = { type: "hardBreak" };

test.each([
  ["a click ends its composition", "pointerdown", "", "see ni hao!", ""],
  ["another window has the focus for a while", "focus", "", "see ni hao!", ""],
  ["it was the search for the clicked member", "pointerdown", "mention-popup", "see !", ""],
  ["keys have moved the cursor", "pointerdown", "", "see !ni hao", "{ArrowLeft}{ArrowRight}"],
])("text after a composed word: %s", async (_, type, clicked, expected, keys) => {
  const editor = draw();
  // A click leaves the word and the cursor as the input method showed them.
  await userEvent.keyboard("see ni hao{ArrowLeft>6/}");
  field().dispatchEvent(new CompositionEvent("compositionstart"));
  field().dispatchEvent(new CompositionEvent("compositionend", { data: "ni hao" }));
  if (keys) await userEvent.keyboard(keys);
  const place = document.body.appendChild(document.createElement("div"));
  place.className = clicked;
  place.dispatchEvent(new Event(type, { bubbles: true }));
  place.remove();
  await userEvent.keyboard("!");
  expect(editor.getText()).toBe(expected);
});

test.each([
  ["Enter", "{Enter}", "{Shift>}{Enter}{/Shift}", [paragraph(text("a"), hardBreak, text("b"))]],
  [
    "Ctrl+Enter",
    "{Control>}{Enter}{/Control}",
    "{Enter}",
    [paragraph(text("a")), paragraph(text("b"))],
  ],
  ["Option+Enter", "{Alt>}{Enter}{/Alt}", "{Enter}", [paragraph(text("a")), paragraph(text("b"))]],
  [
    "Shift+Enter",
    "{Shift>}{Enter}{/Shift}",
    "{Enter}",
    [paragraph(text("a")), paragraph(text("b"))],
  ],
])("%s sends the text without changing it", async (sendShortcut, sending, breaking, content) => {
  const editor = draw({ sendShortcut });
  await userEvent.keyboard(`a${breaking}b`);
  await pause(30);
  expect(send).not.toHaveBeenCalled();
  await userEvent.keyboard(sending);
  await expect.poll(() => send.mock.calls).toEqual([[]]);
  expect(editor.getJSON()).toEqual({ type: "doc", content });
  expect(editor.getText()).toBe("a\nb");
});

test("text typed immediately after Enter isn't part of the sent message", () => {
  const sent: unknown[] = [];
  const editor = draw({
    content: "one",
    handleSendButtonClick: () => {
      sent.push(editor.getText());
      editor.clearContent();
    },
  });
  const press = (key: string) =>
    field().dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  press("Enter");
  press("t");
  editor.insertText("two");
  expect([sent, editor.getText()]).toEqual([["one"], "two"]);
});

test("Markdown characters stay as typed", async () => {
  const editor = draw();
  await userEvent.keyboard("# **a** `b`");
  expect(editor.getJSON()?.content).toEqual([paragraph(text("# **a** `b`"))]);
});

test("Tab indents code, and leaves the editor elsewhere", async () => {
  const editor = draw();
  await userEvent.keyboard("```{Shift>}{Enter}{/Shift}{Tab}a{Shift>}{Enter}{/Shift}```{Tab}b");
  expect(editor.getText()).toBe("```\n\ta\n```");
});

test.each([
  ["{ArrowDown}", "a\n\n|b\nc"],
  ["{Shift>}{ArrowDown}{/Shift}", "a\n|b\nc"],
])("%s on an empty line leads to the next one", async (keys, expected) => {
  const editor = draw();
  editor.insertText("a\n\nb\nc");
  await userEvent.keyboard(`{Home}{ArrowUp}{ArrowUp}${keys}|`);
  expect(editor.getText()).toBe(expected);
});

test("Down at the end of a line leads to the empty line below", async () => {
  const editor = draw();
  editor.insertText("a\n\n\nb");
  editor.editor?.commands.setTextSelection(2);
  await userEvent.keyboard("{ArrowDown}|");
  expect(editor.getText()).toBe("a\n|\n\nb");
});

test("Tab indents all selected lines of code", async () => {
  const editor = draw();
  editor.insertText("```\nab\ncd\n```");
  await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowLeft}{Shift>}{ArrowDown}{/Shift}{Tab}");
  expect(editor.getText()).toBe("```\n\tab\n\tcd\n```");
});

test("text can be selected with the mouse beyond the visible lines", async () => {
  const editor = draw();
  Object.assign(field().style, { height: "60px", overflow: "auto", marginTop: "50px" });
  editor.insertText("line\n".repeat(20));
  field().scrollTop = 1000;
  const { x, y } = centreOf(field());
  await pressMouse({ x, y });
  await moveMouse({ x, y: y - 60 }, 1);
  await expect.poll(() => field().scrollTop).toBe(0);
  await releaseMouse({ x, y: y - 60 });
  expect(getSelection()?.toString().length).toBeGreaterThan(80);
});

test("a triple click selects a line, although the text is one paragraph", async () => {
  const editor = draw();
  editor.insertText("one\ntwo\nthree");
  await userEvent.tripleClick(field(), { position: { x: 9, y: field().clientHeight / 2 } });
  await userEvent.keyboard("2");
  expect(editor.getText()).toBe("one\n2\nthree");
});

test.each(["b", "i", "e", "{Shift>}s{/Shift}", "{Shift>}7{/Shift}", "{Alt>}1{/Alt}"])(
  "Ctrl+%s shows no format, because it wouldn't be sent",
  async (key) => {
    const editor = draw();
    await userEvent.keyboard(`a{Control>}${key}{/Control}b`);
    expect(editor.getJSON()?.content).toEqual([paragraph(text("ab"))]);
  },
);

test("typed text stays when the chat's record, the shortcut or the labels change", async () => {
  const editor = draw({ placeholder: "Write" });
  await userEvent.keyboard("draft");
  draw({
    chat: { ...GROUP },
    sendShortcut: "Ctrl+Enter",
    placeholder: "Away",
    showPlaceholder: true,
  });
  await userEvent.keyboard("!{Enter}");
  expect(editor.getText()).toBe("draft!\n");
  expect(field().getAttribute("placeholder")).toBe("Away");
  expect(field().className).toContain("show-placeholder");
  draw({ chat: { ...GROUP, gid: "other" } });
  expect(ref.current?.isEmpty()).toBe(true);
});

test("pasted text isn't changed", async () => {
  const lines = Array.from({ length: 10_000 }, (_, index) =>
    index % 7 === 0 ? "" : `\t  List<String> a<b>c = "&amp; 👨‍👩‍👧 ${index}";  `,
  );
  const source = lines.join("\n");
  const editor = draw({ onPaste: (content) => editor.insertText(content as string) });
  await userEvent.keyboard("(){ArrowLeft}");
  paste([
    ["text/html", "<b>List</b>"],
    ["text/plain", source],
  ]);
  // Immediately, so that typed text follows it.
  expect(editor.getText()).toBe(`(${source})`);
  await userEvent.keyboard("x");
  expect(editor.getText()).toBe(`(${source}x)`);
  const read = collectLeaves(editor.getJSON() ?? {}).map((leaf) => leaf.text ?? "\n");
  expect(read.join("")).toBe(`(${source}x)`);
});

test("an inserted text contains its mentions, so that they refer to the same people", () => {
  const editor = draw();
  editor.insertText("[@Bo (Berlin)](@#2), hi\n@Bo");
  const bo = { type: "mention", attrs: { id: "#2", label: "Bo (Berlin)" } };
  const content = [paragraph(bo, text(", hi"), hardBreak, text("@Bo"))];
  expect(editor.getJSON()?.content).toEqual(content);
});

test("line breaks copied from slides and documents are kept", () => {
  const editor = draw();
  editor.insertText("Title\vSubtitle\u2028Text\fNext page");
  expect(editor.getText()).toBe("Title\nSubtitle\nText\nNext page");
});

test("a copied web page is pasted as plain text, a screenshot as a file", async () => {
  const onPaste = vi.fn();
  draw({ onPaste });
  const file = new File(["x"], "shot.png", { type: "image/png" });
  paste([["text/html", "<b>a</b>"], ["text/plain", "a"], file]);
  await expect.poll(() => onPaste.mock.calls).toEqual([[file], ["a"]]);
  expect(ref.current?.isEmpty()).toBe(true);
});

test("the cells of a spreadsheet are pasted as text, without their picture", async () => {
  const onPaste = vi.fn();
  draw({ onPaste });
  const picture = new File(["x"], "image.png", { type: "image/png" });
  paste([picture, ["text/html", "<table border=0><tr><td>a<td>1</table>"], ["text/plain", "a\t1"]]);
  await expect.poll(() => onPaste.mock.calls).toEqual([["a\t1"]]);
});

test("content that is cut in one editor can be pasted in another, including pictures and mentions", async () => {
  const onPaste = vi.fn();
  const move = (type: "copy" | "cut" | "paste", clipboardData: DataTransfer) =>
    field().dispatchEvent(
      new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }),
    );
  const picture = { type: "image", attrs: { src: "data:,1", alt: "a.png", title: null } };
  const bo = { type: "mention", attrs: { id: "#2", label: "Bo" } };
  const whole = [paragraph(text("see "), bo), picture, paragraph(text("there"))];
  const clipboard = new DataTransfer();
  const first = draw({ onPaste });
  first.insertContent(whole);
  first.editor?.commands.selectAll();
  move("cut", clipboard);
  expect([first.isEmpty(), clipboard.getData("text/plain")]).toEqual([true, expect.any(String)]);
  const second = draw({ onPaste, chat: { ...GROUP, gid: "other" } });
  await userEvent.keyboard("(){ArrowLeft}");
  move("paste", clipboard);
  await userEvent.keyboard("!");
  expect(second.getJSON()?.content).toEqual([
    paragraph(text("(see "), bo),
    picture,
    paragraph(text("there!)")),
  ]);

  second.editor?.commands.setNodeSelection(8);
  move("copy", clipboard);
  second.clearContent();
  move("paste", clipboard);
  await userEvent.keyboard("below");
  expect(second.getJSON()?.content).toEqual([picture, paragraph(text("below"))]);
  expect(onPaste).not.toHaveBeenCalled();
});

test('"Undo" in the menu only changes the field with the cursor', async () => {
  const other = createRef<RichTextEditorHandle>();
  drawView(
    <>
      <RichTextEditor ref={ref} chat={GROUP} />
      <RichTextEditor ref={other} chat={{ ...GROUP, gid: "other" }} />
      <input />
    </>,
  );
  const undo = () =>
    cdp().send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: ["undo"] });
  ref.current?.focus();
  await userEvent.keyboard("draft");
  other.current?.focus();
  other.current?.insertText("pasted");
  await undo();
  expect([ref.current?.getText(), other.current?.getText()]).toEqual(["draft", ""]);
  stage.querySelector("input")?.focus();
  await undo();
  expect(ref.current?.getText()).toBe("draft");
});

test.each([
  [
    '"Select all" in the menu',
    () => cdp().send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: ["selectAll"] }),
  ],
  ["Ctrl+A", () => userEvent.keyboard("{Control>}a{/Control}")],
  ["Ctrl+Shift+Home", () => userEvent.keyboard("{Control>}{Shift>}{Home}{/Shift}{/Control}")],
])("%s also selects a picture at the beginning", async (_, select) => {
  const editor = draw();
  editor.setImage("data:,1");
  await userEvent.keyboard("below");
  await select();
  await expect.poll(() => getSelection()?.toString()).toContain("below");
  await userEvent.keyboard("{Delete}");
  expect(editor.isEmpty()).toBe(true);
});

test("a picture pasted after Ctrl+A in an empty editor isn't replaced by the next letter", async () => {
  const editor = draw();
  await userEvent.keyboard("{Control>}a{/Control}");
  editor.setImage("data:,1");
  await userEvent.keyboard("below");
  expect(editor.getJSON()?.content?.map(({ type }) => type)).toEqual(["image", "paragraph"]);
});

test.each([
  ["Left", "{Home}{Shift>}{ArrowLeft}{/Shift}{Delete}"],
  ["Right", "{Home}{ArrowLeft}{ArrowLeft}{Shift>}{ArrowRight}{/Shift}{Delete}"],
])("Shift+%s also selects a picture, but no letter behind it", async (_, keys) => {
  const editor = draw({ content: "a" });
  editor.setImage("data:,1");
  await userEvent.keyboard(`bc${keys}`);
  expect(editor.getJSON()?.content).toEqual([paragraph(text("abc"))]);
});

test.each([
  ["Delete on an empty last line", "a{Enter}{Delete}b", "a\nb"],
  ["Enter when everything is selected", "a{Control>}a{/Control}{Enter}b", "\nb"],
])("%s does the same as in other fields", async (_, keys, expected) => {
  const editor = draw({ sendShortcut: "Ctrl+Enter" });
  await userEvent.keyboard(keys);
  expect(editor.getText()).toBe(expected);
});

test("dragged text is inserted where it is dropped; dropped files are left to the window", () => {
  const editor = draw({ content: "end", onPaste: (pasted) => editor.insertText(pasted as string) });
  const drop = (data: DataTransfer): boolean => {
    const { left, top } = field().getBoundingClientRect();
    const place = { clientX: left + 1, clientY: top + 5 };
    const options = { dataTransfer: data, bubbles: true, cancelable: true, ...place };
    return field().dispatchEvent(new DragEvent("drop", options));
  };
  const dragged = new DataTransfer();
  dragged.items.add("<img src=https://example.com/a.png>", "text/html");
  dragged.items.add("<a>", "text/plain");
  expect(drop(dragged)).toBe(false);
  expect(editor.getText()).toBe("<a>end");
  const files = new DataTransfer();
  files.items.add(new File(["x"], "a.pdf"));
  expect(drop(files)).toBe(true);
  expect(editor.getText()).toBe("<a>end");
});

test("a picture that is dragged within the editor isn't offered to the window as a file", () => {
  draw().setImage("data:image/png;base64,AA==");
  const dataTransfer = new DataTransfer();
  // The browser adds this file itself.
  dataTransfer.items.add(new File(["x"], "download.png", { type: "image/png" }));
  const start = new DragEvent("dragstart", { dataTransfer, bubbles: true, cancelable: true });
  field().querySelector("img")?.dispatchEvent(start);
  expect(dataTransfer.types).not.toContain("Files");
});

test("pictures have lines of their own, and mentions and line breaks are read from HTML", () => {
  const editor = draw();
  editor.insertContent('Hi <span data-type="mention" data-id="Bo" data-label="Bo">@Bo</span>\nyou');
  editor.setImage("data:image/png;base64,AA==", "a.png");
  expect(editor.getJSON()?.content).toEqual([
    paragraph(
      text("Hi "),
      { type: "mention", attrs: { id: "Bo", label: "Bo" } },
      hardBreak,
      text("you"),
    ),
    { type: "image", attrs: { src: "data:image/png;base64,AA==", alt: "a.png", title: null } },
    paragraph(),
  ]);
  expect(editor.getText()).toContain("Hi @Bo\nyou");
  expect(editor.getHTML()).toContain(
    '<span class="text-accent" data-type="mention" data-id="Bo" data-label="Bo">@Bo</span><br>you',
  );
  editor.clearContent();
  expect(editor.getJSON()).toEqual({ type: "doc", content: [paragraph()] });
  expect(editor.isEmpty()).toBe(true);
});

test("text typed below a picture stays there, even if the editor was never clicked", async () => {
  const editor = draw();
  for (const _ of ["when it is made", "when it is shown"]) {
    const place = editor.keepPicturePlace();
    place?.insert("data:,1");
    place?.release();
    await userEvent.keyboard("this");
    expect(editor.getJSON()?.content).toEqual([
      { type: "image", attrs: { src: "data:,1", alt: "", title: null } },
      paragraph(text("this")),
    ]);
    editor.clearContent();
    field().blur();
    editor.focus();
  }
});

test("after a dialog, typing goes on below a picture instead of above it", async () => {
  const editor = draw();
  editor.setImage("data:,1");
  await userEvent.keyboard("this");
  const dialog = document.body.appendChild(document.createElement("input"));
  dialog.focus();
  await userEvent.keyboard("name");
  field().focus();
  dialog.remove();
  await userEvent.keyboard("!");
  expect(editor.getJSON()?.content?.at(-1)).toEqual(paragraph(text("this!")));
});

test("selected text stays if the user clicks elsewhere and types on", async () => {
  const editor = draw();
  await userEvent.keyboard("one two{Shift>}{ArrowLeft>3/}{/Shift}");
  field().blur();
  editor.focus();
  await userEvent.keyboard("x");
  expect(editor.getText()).toBe("one xtwo");
});

test("a field that takes the focus from the editor keeps its cursor, so that one can type there", async () => {
  const editor = draw({ autofocus: false });
  const input = document.createElement("input");
  input.value = "mia";
  stage.append(input);
  editor.focus();
  input.focus();
  input.select();
  await pause(0);
  await userEvent.keyboard("tom");
  expect(input.value).toBe("tom");
});

test("text typed while pictures are loading is inserted after them", async () => {
  const editor = draw();
  editor.insertText("see");
  const places = [editor.keepPicturePlace(), editor.keepPicturePlace()];
  await userEvent.keyboard(" there");
  for (const [index, place] of places.entries()) {
    place?.insert(`data:,${index}`);
    place?.release();
  }
  await userEvent.keyboard("!");
  const picture = (src: string) => ({ type: "image", attrs: { src, alt: "", title: null } });
  expect(editor.getJSON()?.content).toEqual([
    paragraph(text("see")),
    picture("data:,0"),
    picture("data:,1"),
    paragraph(text(" there!")),
  ]);
});

test.each([
  ["a letter", () => userEvent.keyboard("b")],
  [
    "a composed word",
    async () => {
      field().dispatchEvent(new KeyboardEvent("keydown", { isComposing: true }));
      field().dispatchEvent(new CompositionEvent("compositionstart"));
      field().dispatchEvent(new CompositionEvent("compositionend"));
      await userEvent.keyboard("b");
    },
  ],
  ["an emoji", async (editor: RichTextEditorHandle) => editor.insertText("b")],
  ["a mention", async (editor: RichTextEditorHandle) => editor.insertContent("b")],
])("%s doesn't replace a selected picture", async (_, write) => {
  const editor = draw();
  const picture = { type: "image", attrs: { src: "data:,1", alt: "a", title: null } };
  editor.insertContent([picture, paragraph(text("a"))]);
  editor.editor?.commands.setNodeSelection(0);
  await write(editor);
  expect(editor.getJSON()?.content).toEqual([picture, paragraph(text("ba"))]);
  editor.editor?.commands.setContent([picture]);
  editor.editor?.commands.setNodeSelection(0);
  await write(editor);
  expect(editor.getJSON()?.content).toEqual([picture, paragraph(text("b"))]);
});

test("a new line below a selected picture doesn't replace it", async () => {
  const editor = draw();
  editor.setImage("data:,1");
  await userEvent.keyboard("a{Home}{ArrowUp}{Shift>}{Enter}{/Shift}");
  const picture = { type: "image", attrs: { src: "data:,1", alt: "", title: null } };
  expect(editor.getJSON()?.content).toEqual([picture, paragraph(hardBreak, text("a"))]);
});

test("the caret stays visible below tall pictures, and a narrow picture is visible, too", async () => {
  const editor = draw();
  const box = field().parentElement as HTMLElement;
  Object.assign(box.style, { height: "150px", overflow: "auto" });
  const canvas = Object.assign(document.createElement("canvas"), { width: 1, height: 900 });
  for (let count = 0; count < 3; count++) editor.setImage(canvas.toDataURL());
  const bottomOf = (element: Element | null) => element?.getBoundingClientRect().bottom;
  await expect.poll(() => field().clientHeight).toBeGreaterThan(400);
  await expect
    .poll(() => bottomOf(field().lastElementChild))
    .toBeLessThanOrEqual(bottomOf(box) ?? 0);
  expect(field().querySelector("img")?.clientWidth).toBeGreaterThan(5);
});

test("a double click or the space bar shows a picture in full size", async () => {
  const open = vi.fn();
  registerPictureOpener(open);
  const editor = draw();
  const source = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"/>')}`;
  editor.setImage(source, "a.svg");
  const picture = field().querySelector("img");
  await expect.poll(() => picture?.naturalWidth).toBe(90);
  expect(picture?.currentSrc).toMatch(/^blob:/);
  if (picture) await userEvent.dblClick(picture);
  expect(open).toHaveBeenCalledExactlyOnceWith(source, "a.svg");
  open.mockClear();
  editor.editor?.commands.focus("end");
  await userEvent.keyboard("{ArrowLeft} ");
  expect(open).toHaveBeenCalledExactlyOnceWith(source, "a.svg");
  expect(field().querySelector("img")).not.toBeNull();
});

const PEOPLE: readonly Mentionable[] = [
  { id: 3, displayName: "Ruth" },
  { id: 1, displayName: "Ming" },
  { id: 2, displayName: "Mika" },
];
const search = vi.fn<(query: string) => Promise<readonly Mentionable[]>>();
const getRecent = vi.fn<() => readonly Mentionable[]>();
const loadRecent = vi.fn<() => Promise<void>>();

describe("mentions", () => {
  beforeAll(() => loadLanguage("zh-cn", false));
  beforeEach(() => {
    search
      .mockReset()
      .mockImplementation(async (query) =>
        PEOPLE.filter(({ displayName }) => displayName.startsWith(query)),
      );
    getRecent.mockReset().mockReturnValue(PEOPLE);
    loadRecent.mockReset().mockResolvedValue();
    registerMentionSource({
      getRecent,
      loadRecent,
      search,
      matches: ({ displayName }, query) => displayName.includes(query),
      Avatar: () => null,
    });
  });
  const rows = () =>
    [...document.querySelectorAll("[role=option]")].map((row) =>
      row.getAttribute("aria-selected") === "true" ? `> ${row.textContent}` : row.textContent,
    );

  test.each([
    ["Enter", "@"],
    ["Tab", "＠"],
  ])("%s selects the highlighted person after %s, and then Enter sends", async (key, sign) => {
    const editor = draw({ content: "<p><br>below</p>" });
    editor.editor?.commands.focus("start");
    await userEvent.keyboard(`Hi${sign}`);
    await expect.poll(rows).toEqual(["> @所有人", "Ruth", "Ming", "Mika"]);
    await userEvent.keyboard("{ArrowUp}");
    expect(rows()).toEqual(["@所有人", "Ruth", "Ming", "> Mika"]);
    await userEvent.keyboard(`{ArrowDown}{ArrowDown}{${key}}`);
    expect(editor.getText()).toBe("Hi@Ruth \nbelow");
    await pause(30);
    expect(send).not.toHaveBeenCalled();
    expect(rows()).toEqual([]);
    await userEvent.keyboard("{Enter}");
    await expect.poll(() => send.mock.calls.length).toBe(1);
  });

  test("people whose names load late are added, and the highlighted person stays the same", async () => {
    let finishLoading = () => {};
    loadRecent.mockReturnValue(
      new Promise((resolve) => {
        finishLoading = resolve;
      }),
    );
    getRecent.mockReturnValue(PEOPLE.slice(1));
    const editor = draw();
    await userEvent.keyboard("@{ArrowDown}");
    await expect.poll(rows).toEqual(["@所有人", "> Ming", "Mika"]);
    getRecent.mockReturnValue(PEOPLE);
    finishLoading();
    await expect.poll(rows).toEqual(["@所有人", "Ruth", "> Ming", "Mika"]);
    await userEvent.keyboard("{Enter}");
    expect(editor.getText()).toBe("@Ming ");
  });

  test("results of an earlier search are ignored, and Enter never selects somebody who wasn't searched for", async () => {
    const answers = new Map<string, (people: readonly Mentionable[]) => void>();
    search.mockImplementation((query) => new Promise((resolve) => answers.set(query, resolve)));
    const editor = draw();
    await userEvent.keyboard("@");
    await expect.poll(rows).toHaveLength(4);
    await userEvent.keyboard("Mi");
    expect(rows()).toEqual(["> Ming", "Mika"]);
    answers.get("Mi")?.([PEOPLE[2] as Mentionable]);
    await expect.poll(rows).toEqual(["> Mika"]);
    answers.get("M")?.([PEOPLE[0] as Mentionable]);
    await pause(10);
    await userEvent.keyboard("{Enter}");
    expect(editor.getText()).toBe("@Mika ");
  });

  test("after Escape or without any results, Enter sends the message", async () => {
    draw();
    await userEvent.keyboard("@M");
    await expect.poll(rows).toHaveLength(2);
    await userEvent.keyboard("{Escape}{Enter}");
    await expect.poll(() => send.mock.calls.length).toBe(1);
    await userEvent.keyboard(" @Zoe");
    await expect.poll(() => search.mock.lastCall?.[0]).toBe("Zoe");
    await expect.poll(rows).toEqual([]);
    await userEvent.keyboard("{Enter}");
    await expect.poll(() => send.mock.calls.length).toBe(2);
  });

  test("Enter after an e-mail address sends it, although it fits a colleague", async () => {
    search.mockResolvedValue([{ id: 4, displayName: "ann@a.b" }]);
    const editor = draw();
    await userEvent.keyboard("ann@a");
    await expect.poll(rows).toEqual(["> ann@a.b"]);
    await userEvent.keyboard(".b{Enter}");
    await expect.poll(() => send.mock.calls.length).toBe(1);
    expect(editor.getText()).toBe("ann@a.b");
  });

  test("the search text is removed when the user selects people in the dialog", async () => {
    const editor = draw();
    await userEvent.keyboard("Hi @Mi");
    await expect.poll(rows).toHaveLength(2);
    const link = document.querySelector<HTMLElement>(".app-mention-suggest-panel .heading a");
    link?.addEventListener("click", (event) => event.preventDefault());
    link?.click();
    expect(editor.getText()).toBe("Hi ");
    await expect.poll(rows).toEqual([]);
  });

  test("the list closes when the user leaves the editor or opens another chat", async () => {
    const editor = draw({ slotAfter: <button type="button">Elsewhere</button> });
    await userEvent.keyboard("@");
    await expect.poll(rows).toHaveLength(4);
    stage.querySelector("button")?.focus();
    expect(rows()).toEqual([]);
    editor.focus();
    await userEvent.keyboard(" @");
    await expect.poll(rows).toHaveLength(4);
    stage.style.display = "none";
    await expect.poll(rows).toEqual([]);
    expect(editor.getText()).toBe("@ @");
  });

  test("Enter at the end of a composition neither sends nor selects anything", async () => {
    const editor = draw();
    await userEvent.keyboard("@");
    await expect.poll(rows).toHaveLength(4);
    const session = cdp();
    await session.send("Input.imeSetComposition", {
      text: "Mi",
      selectionStart: 2,
      selectionEnd: 2,
    });
    await expect.poll(rows).toEqual(["> Ming", "Mika"]);
    const enter = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 229 };
    await session.send("Input.dispatchKeyEvent", { type: "keyDown", ...enter });
    await session.send("Input.insertText", { text: "Mi" });
    await session.send("Input.dispatchKeyEvent", { type: "keyUp", ...enter });
    await pause(30);
    expect(send).not.toHaveBeenCalled();
    expect(editor.getText()).toBe("@Mi");
    expect(rows()).toEqual(["> Ming", "Mika"]);
    await userEvent.keyboard("{Enter}");
    expect(editor.getText()).toBe("@Ming ");
  });
});
