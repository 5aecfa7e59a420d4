import { draw, stage } from "@tests/stage";
import { expect, test } from "vitest";
import TextView from "./text-view";

function copyAll(): string {
  getSelection()?.selectAllChildren(stage);
  const clipboardData = new DataTransfer();
  const copy = new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true });
  stage.querySelector("pre")?.dispatchEvent(copy);
  return clipboardData.getData("text/plain");
}

test("a long text is copied without changes, also a line that is split into parts", () => {
  const text = `first\n${"0123456789".repeat(3000)}\nlast`;
  draw(<TextView type="text" codeLang={undefined} text={text} />);
  expect(copyAll()).toBe(text);
});

test.each([
  ["code", "const a = 1;\n".repeat(1538), "[data-lang]"],
  ["code", "const a = 1;\n".repeat(1539), ".app-plain-text"],
  ["markdown", "# Title", "h1"],
  ["markdown", `# Title\n${"text ".repeat(100_000)}`, ".app-plain-text"],
  ["markdown", "- **item**\n".repeat(3000), "li"],
  ["text", "# Title", ".app-plain-text"],
] as const)("%s of a certain length has its own view (%#)", (type, text, selector) => {
  draw(<TextView type={type} codeLang="js" text={text} />);
  expect(stage.querySelector(selector)).not.toBeNull();
});
