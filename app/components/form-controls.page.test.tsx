import { draw as drawView, stage } from "@tests/stage";
import { type ReactNode, useState } from "react";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";
import pinyin, { loadPinyin } from "@/utils/pinyin";
import Button from "./button";
import DynamicForm from "./dynamic-form";
import HotkeyInputControl from "./hotkey-input-control";
import { bindHotkeys } from "./hotkeys";
import InputControl from "./input-control";
import RadioGroup from "./radio-group";
import { SearchBox } from "./search-box";
import SearchControl from "./search-control";

vi.mock("@/utils/pinyin", { spy: true });

function draw(view: ReactNode): HTMLInputElement {
  drawView(view);
  return stage.querySelector("input") as HTMLInputElement;
}

function compose(input: HTMLInputElement, steps: readonly string[]): void {
  const setText = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set;
  const send = (type: string) => input.dispatchEvent(new CompositionEvent(type, { bubbles: true }));
  send("compositionstart");
  for (const text of steps) {
    send("compositionupdate");
    setText?.call(input, text);
    input.dispatchEvent(new InputEvent("input", { bubbles: true, isComposing: true }));
  }
  send("compositionend");
}

test("a controlled field reports a composition once; other fields report each step", () => {
  const own = vi.fn();
  compose(draw(<InputControl key="own" onChange={(text) => own(text)} />), ["n", "ni", "你"]);
  expect(own.mock.calls).toEqual([["你"]]);

  const held = vi.fn();
  compose(draw(<InputControl key="held" value="" onChange={(text) => held(text)} />), ["n", "你"]);
  expect(held.mock.calls).toContainEqual(["n"]);
});

test("shortcuts only run in the scope of the focused field", async () => {
  const calls: string[] = [];
  const note = (name: string) => () => calls.push(name);
  const everywhere = bindHotkeys("", { down: note("everywhere") });
  const results = bindHotkeys("results", { "down,enter": note("results") });
  draw(
    <>
      <InputControl name="plain" />
      <InputControl name="search" hotkeyScope="results" />
      <InputControl name="own" hotKeys={{ up: note("own") }} />
    </>,
  );
  const press = async (field: string, keys: string) => {
    calls.length = 0;
    document.getElementById(field)?.focus();
    await userEvent.keyboard(keys);
    return [...calls];
  };
  expect(await press("plain", "{ArrowDown}{Enter}")).toEqual([]);
  expect(await press("search", "{ArrowDown}{Enter}{ArrowUp}")).toEqual([
    "everywhere",
    "results",
    "results",
  ]);
  expect(await press("own", "{ArrowUp}{Enter}")).toEqual(["own"]);

  const composed = { key: "Enter", code: "Enter", keyCode: 13, bubbles: true, isComposing: true };
  calls.length = 0;
  document.getElementById("search")?.dispatchEvent(new KeyboardEvent("keydown", composed));
  expect(calls).toEqual([]);

  draw(null);
  await userEvent.keyboard("{Enter}");
  expect(calls).toEqual([]);
  everywhere();
  results();
});

/** Types without delays between the keys, even on a busy machine. */
function typeQuickly(input: HTMLInputElement, text: string): void {
  const setValue = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set;
  for (let length = 1; length <= text.length; length++) {
    setValue?.call(input, text.slice(0, length));
    input.dispatchEvent(new Event("input", { bubbles: true }));
  }
}

test("a password is in no attribute, where styles could read it", () => {
  function Field() {
    const [text, setText] = useState("sec");
    return <InputControl inputType="password" value={text} onChange={setText} />;
  }
  const input = draw(<Field />);
  typeQuickly(input, "secret");
  expect([input.value, stage.innerHTML.includes("sec")]).toEqual(["secret", false]);
});

test("a search is reported when the user stops typing, and cleared by its button", async () => {
  const search = vi.fn((_text: string) => pinyin("李"));
  const redraw = () =>
    draw(<SearchControl onSearchChange={(text) => search(text)} changeDelay={50} />);
  const input = redraw();
  input.focus();
  typeQuickly(input, "a");
  redraw();
  typeQuickly(input, "ab ");
  await expect.poll(() => search.mock.calls).toEqual([["ab "]]);
  // The dictionary for such names is loaded with the first search.
  expect(search.mock.results[0]?.value).toBe("li l");
  stage.querySelector<HTMLElement>(".close")?.click();
  expect(input.value).toBe("");
  expect(document.activeElement).toBe(input);
  await expect.poll(() => search.mock.lastCall).toEqual([""]);
});

test("a click on a button that opens a menu leaves the focus in the text", async () => {
  const input = draw(
    <>
      <InputControl label={false} />
      <Button label="Menu" aria-haspopup="menu" />
    </>,
  );
  input.focus();
  await userEvent.click(stage.querySelector(".btn") as Element);
  expect(document.activeElement).toBe(input);
});

test("a form's first field doesn't take the focus from another one that was chosen right away", () => {
  vi.useFakeTimers();
  draw(
    <>
      <InputControl name="first" autoFocus />
      <InputControl name="second" />
    </>,
  );
  const second = document.getElementById("second");
  second?.focus();
  vi.runAllTimers();
  vi.useRealTimers();
  expect(document.activeElement).toBe(second);
});

test("a Vietnamese word is searched while it's being composed", async () => {
  lang.change("vi", zhCN);
  const search = vi.fn();
  const input = draw(<SearchControl onSearchChange={(text) => search(text)} changeDelay={50} />);
  input.dispatchEvent(new CompositionEvent("compositionstart", { bubbles: true }));
  typeQuickly(input, "hương");
  await expect.poll(() => search.mock.calls).toEqual([["hương"]]);
  lang.change("zh-cn", zhCN);
});

test("a search that had to wait for the spellings doesn't come back when another one is typed", async () => {
  let finish = () => {};
  const wait = new Promise<void>((resolve) => {
    finish = resolve;
  });
  const load = vi.mocked(loadPinyin).mockClear().mockReturnValueOnce(wait);
  const search = vi.fn();
  const input = draw(<SearchControl onSearchChange={(text) => search(text)} changeDelay={0} />);
  typeQuickly(input, "a");
  await expect.poll(() => load).toHaveBeenCalled();
  typeQuickly(input, "ab");
  finish();
  await expect.poll(() => search).toHaveBeenCalledTimes(2);
  expect(search).not.toHaveBeenCalledWith("a");
});

test("a shortcut field records keys, rejects modifiers alone, and can be left with Tab pressed twice", async () => {
  const record = vi.fn();
  const input = draw(<HotkeyInputControl onChange={record} onlyMotifyKeysText="More keys" />);
  input.focus();
  await userEvent.keyboard("{Control>}a{/Control}");
  expect(input.value).toBe("Ctrl+A");
  await userEvent.keyboard("{Tab}");
  expect(input.value).toBe("Tab");
  await userEvent.keyboard("{Tab}");
  expect(document.activeElement).not.toBe(input);
  expect(input.value).toBe("Ctrl+A");
  input.focus();
  await userEvent.keyboard("{Control}");
  expect(stage.textContent).toContain("More keys");
  input.blur();
  expect(record).toHaveBeenLastCalledWith("");
  expect(stage.textContent).toContain("More keys");
});

test("a search box can be used with the keyboard, but ignores the keys of a composition", async () => {
  const choose = vi.fn();
  const options = [{ label: "你好", value: 1 }];
  const input = draw(<SearchBox options={options} onChange={choose} />);
  input.focus();
  await userEvent.keyboard("{ArrowDown}");
  const enter = { key: "Enter", bubbles: true, cancelable: true };
  input.dispatchEvent(new KeyboardEvent("keydown", { ...enter, isComposing: true }));
  expect(choose).not.toHaveBeenCalled();
  input.dispatchEvent(new KeyboardEvent("keydown", enter));
  expect(choose).toHaveBeenCalledExactlyOnceWith(1);
  await userEvent.keyboard("{ArrowDown}");
  expect(stage.querySelector("[role=listbox]")).not.toBeNull();
  await userEvent.keyboard("{Escape}");
  expect(stage.querySelector("[role=listbox]")).toBeNull();
});

test("a text shared by several options selects none of them until one is picked; an empty field selects nothing", async () => {
  const choose = vi.fn();
  const options = [
    { label: "Team", value: 1 },
    { label: "Team", value: 2 },
    { label: "", value: 3 },
  ];
  const input = draw(<SearchBox options={options} onChange={choose} />);
  await userEvent.type(input, "Team");
  expect(choose).toHaveBeenLastCalledWith(null);
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  expect(choose).toHaveBeenLastCalledWith(2);
  stage.querySelector<HTMLElement>(".mdi-close")?.click();
  expect(choose).toHaveBeenLastCalledWith(null);
});

test("Enter selects the only option that matches the text", async () => {
  const choose = vi.fn();
  const options = ["Release", "Relay", "Lunch"].map((label) => ({ label, value: label }));
  const input = draw(<SearchBox options={options} onChange={choose} />);
  await userEvent.type(input, "Rel{Enter}");
  expect(choose).toHaveBeenLastCalledWith(null);
  await userEvent.type(input, "ea{Enter}");
  expect(choose).toHaveBeenLastCalledWith("Release");
});

test("thousands of options are rendered in steps, before arrow keys or scrolling reach them", async () => {
  const options = Array.from({ length: 5000 }, (_, value) => ({ label: `Group ${value}`, value }));
  const input = draw(<SearchBox options={options} />);
  const shown = () => stage.querySelectorAll("[role=option]").length;
  input.focus();
  await userEvent.keyboard("{ArrowDown>60/}");
  expect(stage.querySelector("[aria-selected=true]")?.textContent).toBe("Group 59");
  const count = shown();
  expect(count).toBeLessThan(200);
  stage.querySelector("[role=listbox]")?.dispatchEvent(new Event("scroll"));
  await vi.waitFor(() => expect(shown()).toBeGreaterThan(count));
});

test("a dynamic form returns its texts, but no files", () => {
  const handle = vi.fn();
  draw(
    <DynamicForm
      dataHandler={handle}
      inputProps={[
        { name: "reason", value: "trip" },
        { name: "days", type: "number", value: "2" },
        { name: "receipt", type: "file" },
      ]}
    />,
  );
  stage.querySelector("form")?.requestSubmit();
  expect(handle).toHaveBeenCalledWith({ reason: "trip", days: "2" });
});

test("a choice with a text field of its own only reports choices", async () => {
  const choose = vi.fn();
  draw(
    <RadioGroup
      onChange={(value) => choose(value)}
      items={[
        { value: 1, label: "One" },
        { value: 2, label: "Other", children: <input type="text" /> },
      ]}
    />,
  );
  await userEvent.type(stage.querySelector("[type=text]") as Element, "x");
  expect(choose).not.toHaveBeenCalled();
  stage.querySelectorAll<HTMLElement>("[type=radio]")[1]?.click();
  expect(choose).toHaveBeenCalledExactlyOnceWith("2");
});

test("a disabled button does nothing, by mouse or by keyboard", async () => {
  const act = vi.fn();
  draw(
    <>
      <Button label="Send" disabled onClick={act} />
      <Button type="a" label="Send" disabled onClick={act} />
    </>,
  );
  for (const button of stage.querySelectorAll<HTMLElement>(".btn")) {
    button.focus();
    await userEvent.keyboard("{Enter} ");
    button.click();
  }
  expect(act).not.toHaveBeenCalled();
});
