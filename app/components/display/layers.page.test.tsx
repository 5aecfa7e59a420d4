import { draw, stage } from "@tests/stage";
import { useEffect } from "react";
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { showContextMenu } from "@/components/context-menu";
import FloatingPopover from "@/components/floating-popover";
import HotkeyInputControl from "@/components/hotkey-input-control";
import { showMessager, showToast } from "@/components/messager";
import {
  confirmOnEnter,
  disableModalAction,
  showAlert,
  showConfirm,
  showModal,
  showPrompt,
} from "@/components/modal";
import { initLang } from "@/core/lang";
import "@/style/index.css";
import Display, { DisplayLayer } from ".";

let opener: HTMLButtonElement;
let field: HTMLInputElement;

/** For tests that need the time while a layer fades. */
const FADING = { animation: "fade" };

beforeAll(async () => {
  await initLang();
  DisplayLayer.defaultProps.animation = "";
});
beforeEach(() => {
  draw(
    <>
      <input id="field" />
      <button id="opener" type="button">
        Open
      </button>
    </>,
  );
  opener = stage.querySelector("button") as HTMLButtonElement;
  field = stage.querySelector("input") as HTMLInputElement;
});

afterEach(async () => {
  for (const box of document.querySelectorAll(".display")) Display.remove(box.id);
  await expect.poll(() => document.querySelector(".display")).toBeNull();
});

const isShown = (id: string) => document.getElementById(id)?.classList.contains("in") ?? false;
const shown = (id: string) => expect.poll(() => isShown(id)).toBe(true);
const gone = (id: string) => expect.poll(() => document.getElementById(id)).toBeNull();
const buttonIn = (id: string, name: string) =>
  document.querySelector<HTMLElement>(`#${id} .action-${name}`) as HTMLElement;
const nap = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
const nextTask = () =>
  new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(null);
  });

function openDialogWithMenu() {
  showModal({
    id: "dialog",
    title: "Dialog",
    content: (
      <button
        id="menu-opener"
        type="button"
        onClick={() => showContextMenu({ x: 50, y: 50 }, [{ label: "Pick" }], { id: "menu" })}
      >
        Menu
      </button>
    ),
  });
}

test("the focus moves into a dialog and its menu, and back again", async () => {
  field.focus();
  openDialogWithMenu();
  await shown("dialog");
  expect(document.activeElement?.id).toBe("dialog");

  document.getElementById("menu-opener")?.focus();
  await userEvent.keyboard("{Enter}");
  await shown("menu");
  expect(document.activeElement?.textContent).toBe("Pick");
  await userEvent.keyboard("{Enter}");
  await gone("menu");
  expect(document.activeElement?.id).toBe("menu-opener");
  expect(isShown("dialog")).toBe(true);

  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(field);
  await gone("dialog");
});

test("after Escape, there is no focus ring around a button that was clicked", async () => {
  opener.addEventListener("click", openDialogWithMenu);
  await userEvent.click(opener);
  await shown("dialog");
  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(opener);
  expect(opener.matches(":focus-visible")).toBe(false);
  await gone("dialog");
});

test("one Escape closes a dialog and its menu, and the field gets the focus back", async () => {
  field.focus();
  openDialogWithMenu();
  await shown("dialog");
  document.getElementById("menu-opener")?.focus();
  await userEvent.keyboard(" ");
  await shown("menu");
  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(field);
  await gone("menu");
  await gone("dialog");
});

test("Escape only closes the box that a dialog's button has opened, wherever the focus is", async () => {
  const more = <button type="button">More</button>;
  const content = <FloatingPopover referenceNode={more} floatingNode={<input id="inside" />} />;
  showModal({ id: "dialog", title: "Dialog", content });
  await shown("dialog");
  const button = page.getByRole("button", { name: "More" });
  for (const focused of ["the button", "the box"]) {
    await userEvent.click(button);
    const inside = document.getElementById("inside");
    await expect.poll(() => document.activeElement).toBe(inside);
    if (focused === "the button") (button.element() as HTMLElement).focus();
    await userEvent.keyboard("{Escape}");
    await gone("inside");
    expect(isShown("dialog")).toBe(true);
  }
  await userEvent.keyboard("{Escape}");
  await gone("dialog");
});

test("a menu runs items that are described like buttons, and closes", async () => {
  const save = vi.fn();
  // An extension can add items that can't be drawn.
  const items = [
    { label: "Odd", style: "color: red" },
    { key: "a", title: "Save", onClick: save },
  ];
  showContextMenu({ x: 50, y: 50 }, items, { id: "menu" });
  await shown("menu");
  await userEvent.click(page.getByRole("menuitem", { name: "Save" }));
  await gone("menu");
  expect(save).toHaveBeenCalledOnce();
});

test("a right click beside an open menu opens the next one", async () => {
  const openMenu = ({ clientX: x, clientY: y }: MouseEvent) =>
    showContextMenu({ x, y }, [{ label: "Open" }], { id: "next" });
  opener.addEventListener("contextmenu", openMenu);
  showContextMenu({ x: 200, y: 200 }, [{ label: "Save" }], { id: "menu" });
  await shown("menu");
  await userEvent.click(opener, { button: "right", force: true });
  await shown("next");
  await gone("menu");
});

test("one Escape closes all dialogs that were opened above one another", async () => {
  field.focus();
  for (const id of ["first", "second"]) {
    showModal({ id, title: id, content: "" });
    await shown(id);
  }
  Display.show({ id: "first" });
  await expect.poll(() => document.activeElement?.id).toBe("first");
  await userEvent.keyboard("{Escape}");
  expect(document.activeElement).toBe(field);
  await gone("first");
  await gone("second");
});

test("typing replaces the initial text of a prompt; an element below that requests the focus gets it when the prompt closes", async () => {
  opener.focus();
  const answer = showPrompt("Name", "old", { id: "prompt" });
  await shown("prompt");
  const input = document.querySelector<HTMLInputElement>("#prompt input");
  await expect.poll(() => document.activeElement).toBe(input);
  await userEvent.keyboard("un");
  field.focus();
  await userEvent.keyboard("seen");
  expect(document.activeElement).toBe(input);
  expect([input?.value, field.value]).toEqual(["unseen", ""]);
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("unseen");
  expect(document.activeElement).toBe(field);
});

test("dialogs that open at the same time don't freeze a busy window, and return the focus", async () => {
  field.focus();
  const ids = ["first", "second", "third", "fourth", "fifth"];
  for (const id of ids) showModal({ id, title: id, content: "Text" });
  await vi.waitFor(() => expect(document.querySelectorAll(".display")).toHaveLength(5));
  const end = performance.now() + 100;
  while (performance.now() < end);
  await Promise.all(ids.map(shown));
  for (const id of ids) Display.remove(id);
  await Promise.all(ids.map(gone));
  expect(document.activeElement).toBe(field);
});

test("Tab stays inside a dialog", async () => {
  field.focus();
  openDialogWithMenu();
  await shown("dialog");
  const box = document.getElementById("dialog");
  for (let i = 0; i < 8; i++) {
    await userEvent.keyboard(i < 5 ? "{Tab}" : "{Shift>}{Tab}{/Shift}");
    expect(box?.contains(document.activeElement)).toBe(true);
  }
});

test("a confirmation opened with Enter isn't answered by the same key press, only by the next one", async () => {
  const submitBelow = vi.fn();
  let answer: Promise<boolean> | undefined;
  const ask = () => {
    answer = showConfirm("Sure?", { id: "question" });
  };
  const content = (
    <button id="ask" type="button" onClick={ask}>
      Ask
    </button>
  );
  showModal({ id: "below", title: "Below", content, onAction: submitBelow });
  await shown("below");
  document.getElementById("ask")?.focus();
  await userEvent.keyboard("{Enter>}");
  await shown("question");
  await userEvent.keyboard("{/Enter}");
  await nap(50);
  expect(isShown("question")).toBe(true);

  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe(true);
  expect(submitBelow).not.toHaveBeenCalled();
  expect(isShown("below")).toBe(true);
});

test("Enter only closes an alert that has an action, and not what is below", async () => {
  showModal({ id: "below", title: "Below", onAction: vi.fn() });
  await shown("below");
  showAlert("No.", { id: "plain" });
  await shown("plain");
  showAlert("No.", { id: "alert", onAction: vi.fn() });
  await shown("alert");
  await userEvent.keyboard("{Enter}");
  await gone("alert");
  await userEvent.keyboard("{Enter}");
  expect([isShown("plain"), isShown("below")]).toEqual([true, true]);
});

test("Enter on the cancel button cancels", async () => {
  const answer = showConfirm("Sure?", { id: "question" });
  await shown("question");
  buttonIn("question", "cancel").focus();
  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe(false);
});

test("a prompt stays open while its check rejects the text or Enter ends a composition", async () => {
  const answer = showPrompt("Name", "", { id: "prompt", onSubmit: (text) => text !== "" });
  await shown("prompt");
  const input = document.querySelector<HTMLInputElement>("#prompt input");
  await expect.poll(() => document.activeElement).toBe(input);
  await userEvent.keyboard("{Enter}");
  await nap(50);
  expect(isShown("prompt")).toBe(true);

  await userEvent.keyboard("Ng");
  const enter = { code: "Enter", key: "Enter", bubbles: true };
  input?.dispatchEvent(new KeyboardEvent("keydown", { ...enter, isComposing: true }));
  input?.dispatchEvent(new KeyboardEvent("keyup", enter));
  expect(isShown("prompt")).toBe(true);

  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe("Ng");
});

test("Escape closes a dialog although the input method gives it the time of an earlier press", async () => {
  showModal({ id: "plain", title: "Plain" });
  await shown("plain");
  const key = { code: "Escape", key: "Escape", bubbles: true };
  const press = new KeyboardEvent("keydown", key);
  Object.defineProperty(press, "timeStamp", { value: 1 });
  document.body.dispatchEvent(press);
  document.body.dispatchEvent(new KeyboardEvent("keyup", key));
  await gone("plain");
});

test("recording Esc as a shortcut leaves the dialog open", async () => {
  const record = vi.fn();
  showModal({ id: "keys", title: "Keys", content: <HotkeyInputControl onChange={record} /> });
  await shown("keys");
  document.querySelector<HTMLInputElement>("#keys input")?.focus();
  await userEvent.keyboard("{Escape}");
  await nap(50);
  expect(record).toHaveBeenCalledWith("Esc");
  expect(isShown("keys")).toBe(true);
});

test("a button only runs once, however often it is clicked, until its handler refuses", async () => {
  let answer = (_: boolean) => {};
  const send = vi.fn<() => Promise<boolean> | boolean>(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  showModal({ ...FADING, id: "send", title: "Send", content: "", onSubmit: send });
  await shown("send");
  const submit = buttonIn("send", "submit");
  submit.click();
  submit.click();
  expect(send).toHaveBeenCalledTimes(1);
  await expect.poll(() => submit.ariaDisabled).toBe("true");
  answer(false);
  await expect.poll(() => submit.ariaDisabled).toBeNull();
  send.mockReturnValue(true);
  submit.click();
  await nap(10);
  submit.click();
  expect(send).toHaveBeenCalledTimes(2);
  await gone("send");
});

test("a double click opens a menu or dialog, or presses its button, but nothing below", async () => {
  const open = vi.fn(() => showContextMenu({ x: 50, y: 50 }, [{ label: "Pick" }], { id: "menu" }));
  draw(<button type="button" style={{ position: "fixed", inset: 0 }} onClick={open} />);
  const ground = stage.querySelector("button") as HTMLButtonElement;
  await userEvent.dblClick(ground);
  await shown("menu");
  await userEvent.dblClick(page.getByText("Pick"));
  await gone("menu");
  expect(open).toHaveBeenCalledOnce();
  showModal({ id: "save", title: "Save", content: "" });
  await shown("save");
  await userEvent.dblClick(buttonIn("save", "submit"));
  await gone("save");
  expect(open).toHaveBeenCalledOnce();
});

const hide = (button: HTMLElement) => button.style.setProperty("display", "none");

test.each([
  [1, "it has moved", (button: HTMLElement) => button.parentElement?.append(button)],
  [2, "it is gone", hide],
  [
    1,
    "a link replaces it",
    (button: HTMLElement) => {
      hide(button);
      button.nextElementSibling?.setAttribute("href", "#");
    },
  ],
  [2, "it is still there", () => {}],
])("a double click on a button counts %i times if %s", async (times, _, change) => {
  const press = vi.fn(({ currentTarget }) => void change(currentTarget));
  draw(
    <div style={{ display: "grid" }}>
      {["First", "Next"].map((name) => (
        <button key={name} type="button" onClick={press}>
          {name}
        </button>
      ))}
    </div>,
  );
  await userEvent.dblClick(page.getByText("First"));
  expect(press).toHaveBeenCalledTimes(times);
});

test("a double click leaves the focus where its first click has led it", async () => {
  draw([<input key="field" />, <button key="open" type="button" children="Open" />]);
  const open = page.getByText("Open");
  const focusField = () => stage.querySelector("input")?.focus();
  open.element().addEventListener("click", focusField, { once: true });
  await userEvent.dblClick(open);
  expect(document.activeElement?.tagName).toBe("INPUT");
});

test("a disabled button ignores clicks and Enter until the dialog's content enables it", async () => {
  const send = vi.fn();
  showModal({
    id: "send",
    title: "Send",
    content: "",
    actions: [{ type: "submit", disabled: true }, { type: "cancel" }],
    hotkey: confirmOnEnter,
    onSubmit: send,
  });
  await shown("send");
  buttonIn("send", "submit").click();
  await userEvent.keyboard("{Enter}");
  disableModalAction("send", "submit", false);
  await expect.poll(() => buttonIn("send", "submit").ariaDisabled).toBeNull();
  expect(send).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  await gone("send");
  expect(send).toHaveBeenCalledOnce();
});

test("a slow handler closes its own dialog, not the next one with the same id", async () => {
  const answers: (() => void)[] = [];
  const open = () =>
    showModal({
      id: "save",
      title: "Save",
      content: "",
      onSubmit: () => new Promise<void>((resolve) => answers.push(resolve)),
    });
  open();
  await shown("save");
  buttonIn("save", "submit").click();
  await userEvent.keyboard("{Escape}");
  await gone("save");
  open();
  await shown("save");
  answers[0]?.();
  await nap(20);
  expect(isShown("save")).toBe(true);
  buttonIn("save", "submit").click();
  answers[1]?.();
  await gone("save");
});

test("the last call decides whether a layer stays open, and every callback runs", async () => {
  const calls: string[] = [];
  const note = (name: string) => () => calls.push(name);
  Display.show({
    ...FADING,
    id: "quick",
    content: "…",
    onShown: note("shown"),
    onHidden: note("hidden"),
  });
  Display.hide("quick", note("hide"));
  await expect.poll(() => calls).toEqual(["shown", "hidden", "hide"]);
  await gone("quick");

  Display.show({ ...FADING, id: "again", content: "…" });
  await shown("again");
  Display.hide("again");
  await nap(100);
  Display.show({ id: "again" });
  await nap(500);
  expect(isShown("again")).toBe(true);
});

test("a confirmation that is opened again while it fades out waits for a new answer", async () => {
  const answers: [string, boolean][] = [];
  const ask = (text: string) =>
    showConfirm(text, { ...FADING, id: "question" }).then((answer) => answers.push([text, answer]));
  ask("one");
  await shown("question");
  Display.hide("question");
  await nap(50);
  ask("two");
  await expect.poll(() => answers).toEqual([["one", false]]);
  buttonIn("question", "submit").click();
  await expect.poll(() => answers[1]).toEqual(["two", true]);
});

test("a hidden layer that stays in the page ignores keys", async () => {
  const act = vi.fn();
  Display.show({ id: "kept", content: "…", cache: true, onAction: act });
  await shown("kept");
  Display.hide("kept");
  await expect.poll(() => Display.getRef("kept")?.stageName).toBe("init");
  await userEvent.keyboard("{Enter}{Escape}");
  expect(act).not.toHaveBeenCalled();
  Display.remove("kept");
});

test("a toast doesn't take the focus, and showing it again restarts its timer", async () => {
  field.focus();
  showMessager("Sending…", { id: "toast" });
  await shown("toast");
  await userEvent.keyboard("abc{Enter}");
  expect(field.value).toBe("abc");
  showMessager("Sending…", { id: "toast", autoHide: 100 });
  showMessager("Sent", { id: "toast" });
  await nap(200);
  expect(isShown("toast")).toBe(true);
  expect(document.getElementById("toast")?.textContent).toContain("Sent");
  showMessager("Sent", { id: "toast", autoHide: 10 });
  await gone("toast");
});

test("a click beside a toast of the client reaches the page, and hides the toast if it has no timer", async () => {
  showToast("Not sent", { id: "toast" });
  showToast("Copied", { id: "timed", autoHide: 1e6 });
  await shown("toast");
  await shown("timed");
  await userEvent.click(field);
  expect(document.activeElement).toBe(field);
  await gone("toast");
  expect(isShown("timed")).toBe(true);
});

test("a toast that disappears while it has the focus returns it", async () => {
  field.focus();
  showToast("Copied", { id: "toast" });
  await shown("toast");
  document.querySelector<HTMLElement>("#toast a")?.focus();
  Display.hide("toast");
  await gone("toast");
  expect(document.activeElement).toBe(field);
});

test("the focus can't enter a toast that is disappearing", async () => {
  showToast("Copied", { id: "toast", ...FADING });
  await shown("toast");
  field.focus();
  Display.hide("toast");
  await expect.poll(() => isShown("toast")).toBe(false);
  document.querySelector<HTMLElement>("#toast a")?.focus();
  expect(document.activeElement).toBe(field);
});

test("a toast reports each action; its close button always hides it", async () => {
  const [keep, tell] = [vi.fn(() => false), vi.fn(() => false)];
  showMessager("Saved", { id: "toast", actions: [{ label: "Open", click: keep }], onAction: tell });
  await shown("toast");
  const [open, close] = document.querySelectorAll<HTMLElement>("#toast a");
  open?.click();
  await nap(20);
  expect(isShown("toast")).toBe(true);
  close?.click();
  await gone("toast");
  expect([keep, tell].map(({ mock }) => mock.calls.length)).toEqual([1, 2]);
});

describe("an error during rendering", () => {
  const Broken = (): never => {
    throw new Error("broken");
  };
  const textOf = (id: string) => document.getElementById(id)?.textContent;
  beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => undefined));
  afterEach(() => void vi.restoreAllMocks());

  test("in the content of a dialog: the dialog can still be closed or show other content", async () => {
    showModal({ id: "broken", title: "Broken", content: <Broken /> });
    await shown("broken");
    expect(textOf("broken")).toContain("Something went wrong");
    showModal({ id: "broken", title: "Mended", content: "Other content" });
    await expect.poll(() => textOf("broken")).toContain("Other content");
    document.querySelector<HTMLElement>("#broken .close")?.click();
    await gone("broken");
  });

  test("in the heading of a dialog: only this dialog is removed", async () => {
    showModal({ id: "open", title: "Open", content: "" });
    await shown("open");
    showModal({ id: "broken", title: <Broken />, content: "" });
    // The layer is removed from the state, but React hasn't rendered yet.
    while (Display.getRef("broken") !== undefined) await nextTask();
    expect(isShown("open")).toBe(true);
    showModal({ id: "broken", title: "Mended", content: "" });
    await shown("broken");
  });

  test("in the clean-up of a dialog's content: other dialogs can still be opened", async () => {
    const FailsAtLast = () => {
      useEffect(() => () => void Broken(), []);
      return null;
    };
    showModal({ id: "broken", title: "Broken", content: <FailsAtLast /> });
    await shown("broken");
    Display.remove("broken");
    await gone("broken");
    await nap(50);
    showModal({ id: "next", title: "Next", content: "" });
    await shown("next");
  });
});

test("a layer that is shown again uses its new handlers", async () => {
  const [before, after] = [vi.fn(), vi.fn()];
  Display.show({ id: "kept", content: "…", cache: true, onShow: before });
  await shown("kept");
  Display.hide("kept");
  await expect.poll(() => Display.getRef("kept")?.stageName).toBe("init");
  Display.show({ id: "kept", content: "…", cache: true, onShow: after });
  Display.hide("kept");
  expect([before, after].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
});
