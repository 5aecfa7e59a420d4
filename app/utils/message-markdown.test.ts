import { expect, test } from "vitest";
import { escapeHTML } from "./html-helper";
import { parse } from "./markdown";
import { parseMessage } from "./message-markdown";

test.each([
  "How do I add a <title> to List<String>?",
  "a<b and b>c",
  "</div> is missing <!-- here -->",
  "<name>\n<company>",
  "<p> or <li>?",
  "9:00~12:00, 13:00~17:00",
  "20*30*40 cm",
  "handlers[key](event) and handlers[0]()",
  "\\\\server\\folder",
  "[Anna]: yes\n[Tom]: no\nThanks [Anna]",
  "2027. A good year",
  "+",
])("shown as it was typed: %j", (text) => {
  expect(parseMessage(text)).toBe(`<p>${escapeHTML(text)}</p>\n`);
});

test.each([
  "- a\n- b\n\n1. c\n1. d",
  "**a** *b* ~~c~~ `d`",
  "[a](https://a.b) [@Tom](@#7) [b]\n\n[b]: https://a.b",
  "```js:a.js\na\n```\n\n> ```\n> a\n> ```\n\n- ```\n  b\n  ```",
  "H<sub>2</sub>O<br>x",
  "<p>one<p>two",
  "List: <ul><li>a<li>b</ul>",
  '<span data-url="!a/b">a</span> <font color="red">b</font>',
  "<details><summary>a</summary>\n\n**b**\n\n</details>",
])("Markdown and HTML as in a file: %j", (text) => {
  expect(parseMessage(text)).toBe(parse(text));
});

test.each([
  ["```a = 1\n b```\nc", "```\na = 1\n b\n```\nc"],
  ["This:```\na\n```", "This:\n```\na\n```"],
  ["> ```\n> a```\nb", "> ```\n> a\n> ```\nb"],
])("code can begin and end beside its marks: %j", (text, divided) => {
  expect(parseMessage(text)).toBe(parse(divided));
});

test("a list keeps the numbers that were typed", () => {
  const html = '<ol>\n<li>May or</li>\n<li value="8">May</li>\n</ol>\n';
  expect(parseMessage("1. May or\n8. May")).toBe(html);
});
