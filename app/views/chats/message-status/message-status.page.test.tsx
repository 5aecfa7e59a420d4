/*
 * Checks in a real browser that a double click on the delete button of a failed message removes
 * just that message and leaves the focus in the text field.
 */
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { useState } from "react";
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { initLang } from "@/core/lang";
import MessageStatus from ".";

/**
 * Removes a text from the state when its delete button is clicked, so the following rows move up
 * and the second click of a double click can land on the next one.
 */
function Unsent() {
  const [texts, setTexts] = useState(["first", "second", "third"]);
  return texts.map((text) => (
    <div key={text}>
      <MessageStatus
        isSendFailed
        handleDeleteBtnClick={() => setTexts((all) => all.filter((one) => one !== text))}
      />
      {text}
    </div>
  ));
}

test("two quick clicks only delete one unsent message, and the text field keeps the focus", async () => {
  await initLang();
  draw(
    <>
      <input />
      <Unsent />
    </>,
  );
  // The focus must be in the field before the click, or the last expectation would have nothing to
  // preserve.
  stage.querySelector("input")?.focus();
  const button = stage.querySelector(".mdi-delete")?.closest("a") as HTMLElement;
  await userEvent.dblClick(button);
  expect(stage.textContent).toContain("second");
  expect(stage.textContent).not.toContain("first");
  expect(document.activeElement).toBe(stage.querySelector("input"));
});
