import { expect, test } from "vitest";
import { escapeHTML } from "./html-helper";
import { parse } from "./markdown";
import { parseMessage } from "./message-markdown";

test.each([
  "How do I add a <title> to List<String>?",
  "a<b and b>c",
  "</div> is missing <!-- here -->",
  "<name>\n<company>",
  "<p>, <li> or <img>?",
  "vector<std::string>",
  "9:00~12:00, 13:00~17:00",
  "20*30*40 cm",
  "x**2 + y**2",
  "select a.*, b.* from t",
  "/* one */\n/* two */",
  "src/**/*.ts and test/**/*.ts",
  "__init__.py and __main__",
  "handlers[key](event) and handlers[0]()",
  "\\\\server\\_folder\\*.doc",
  "grep a\\|b \\\n-r c",
  "find . -exec grep a\\.b {} \\;",
  "[Anna]: yes\n[Tom]: no\nThanks [Anna]",
  ">5 years",
  "Thanks\n--",
  "+",
])("shown as it was typed: %j", (text) => {
  expect(parseMessage(text)).toBe(`<p>${escapeHTML(text)}</p>\n`);
});

test.each([
  "- a\n- b\n\n---\n\nc",
  "**a** *b* ~~c~~ `d` __E__ \\*f\\*",
  "1.**重点**：使用API**重点**内容 **H**yper**T**ext",
  "[a](https://a.b) [@Tom](@#7) [b]\n\n[b]: https://a.b",
  "```js:a.js\na\n```\n\n> ```\n> a\n> ```\n\n- ```\n  b\n  ```",
  "H<sub>2</sub>O<br>x",
  "<html><body><ul><li>a</li></ul></body></html>",
  '<span data-url="!a/b">a</span> <font color="red">b</font>',
  "<details><summary>a</summary>\n\n**b**\n\n</details>",
])("Markdown and HTML as in a file: %j", (text) => {
  expect(parseMessage(text)).toBe(parse(text));
});

test.each([
  ["```a = 1\n b```\nc", "```\na = 1\n b\n```\nc"],
  ["This: ```\na\n```", "This:\n```\na\n```"],
  ["```\na\n``` b c", "```\na\n```\nb c"],
  ["> ```\n> a```\nb", "> ```\n> a\n> ```\nb"],
])("code can begin and end beside its marks: %j", (text, divided) => {
  expect(parseMessage(text)).toBe(parse(divided));
});

test.each([
  ["1. March or\n1. May", ["1.", "1."]],
  ["1. a\n1. b\n1. c", ["1.", "2.", "3."]],
  ["3) Tom\n2) Mia\n1) Ann", ["3)", "2)", "1)"]],
])("a list keeps the numbers that were typed: %j", (text, numbers) => {
  const shown = parseMessage(text).matchAll(/<span>(\d+.) </g);
  expect(Array.from(shown, ([, number]) => number)).toEqual(numbers);
});

test("copies of a list within a list have a line for each item", () => {
  expect(parseMessage("- a\n  1. b\n  2. c").replace(/<[^>]+>/g, "")).toBe("\na\n1. b\n2. c\n\n\n");
});

test.each([
  ["unclosed brackets", "[a\n\n".repeat(250_000)],
  ["line ends", `a${"\r".repeat(500_000)}`],
])("a long message of %s doesn't block the window", (_, text) => {
  expect(parseMessage(text)).toContain("a");
});
