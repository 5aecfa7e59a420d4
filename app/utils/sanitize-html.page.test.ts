import { expect, test } from "vitest";
import { parse } from "./markdown";
import { sanitizeHTML } from "./sanitize-html";

test.each([
  ["a script", "<script>run()</script>x", "x"],
  ["an event handler", '<img src="x.png" onerror="run()">', '<img src="x.png">'],
  ["a link to a script", '<a href="java\tscript:run()">x</a>', "<a>x</a>"],
  [
    "a script in the attribute of the client's own links",
    '<i data-url="javascript:run()">x</i>',
    "<i>x</i>",
  ],
  ["a link to a data URL", '<a href="data:text/html,x">x</a>', "<a>x</a>"],
  ["a stylesheet", "<style>*{color:red}</style>x", "x"],
  ["a frame", '<iframe src="https://a.b"></iframe>x', "x"],
  ["a form", '<form action="https://a.b">x</form>', "x"],
  ["a picture on another computer", '<img src="file://host/a.png">', "<img>"],
  ["a picture on another computer, without a protocol", '<img src="//host/a.png">', "<img>"],
  [
    "a picture on another computer, with additional slashes",
    '<img src="file:////host/a.png">',
    "<img>",
  ],
  ["a link to a file", '<a href="file:///etc/passwd">x</a>', "<a>x</a>"],
  [
    "styles that could cover the window or slow it down",
    '<p style="position: fixed; columns: 2; color: red; background-image: url(https://a.b/c)">x</p>',
    '<p style="color: red;">x</p>',
  ],
  [
    "a colour that the browser would read for hours",
    `<p style="color: ${"color-mix(in srgb, ".repeat(40)}x${", red)".repeat(40)}">x</p>`,
    '<p style="">x</p>',
  ],
  [
    "a button that could open a popover over the window",
    '<button popovertarget="user-content-a">x</button><p popover="" id="a">y</p>',
    "<button>x</button><p>y</p>",
  ],
  [
    "a button that could open a dialog over the window",
    '<button command="show-modal" commandfor="user-content-a">x</button>',
    "<button>x</button>",
  ],
  ["a label that could press a button of the client", '<label for="fileOpenButton">x</label>', "x"],
  ["the link in an image map", '<map><area href="https://a.b"></map>', ""],
  [
    "styles that are hidden in a colour",
    '<p style="color: rgb(0&#41;; position: fixed; width: calc(1px)">x</p>',
    '<p style="">x</p>',
  ],
  ["a drawing, but not its text", "<svg/><svg><path/><text>a</text></svg>x", "ax"],
  ["an SVG drawing as a picture", '<img src=" data:image/svg+xml,x">', "<img>"],
  ["the picture of an input field", '<input type="image" src="a.png">', '<input type="checkbox">'],
  ["a field for a password", '<input type="password">', '<input type="checkbox">'],
  ["a very long hint", `<i data-hint="${"x".repeat(3000)}">x</i>`, "<i>x</i>"],
  ["a player", '<audio autoplay src="a.mp3">x</audio>', "x"],
  ["the element of a quotation, but not its marks", '<q cite="a">x</q>', "“x”"],
  ["a text field", "<textarea>x</textarea>", "x"],
  [
    "a cell of many columns",
    '<table><td colspan="99">x</td></table>',
    "<table><tbody><tr><td>x</td></tr></tbody></table>",
  ],
  [
    "a cell that is as high as the rest of the table",
    '<table><td rowspan="0">x</td></table>',
    "<table><tbody><tr><td>x</td></tr></tbody></table>",
  ],
  [
    "one side of a cell that is wide and high",
    '<table><td colspan="9" rowspan="9">x</td></table>',
    '<table><tbody><tr><td colspan="9">x</td></tr></tbody></table>',
  ],
])("removes %s", (_, html, expected) => expect(sanitizeHTML(html)).toBe(expected));

test.each([
  '<a href="krt://showMemberProfile/12">x</a>',
  '<a href="!openFile/5" class="app-link">x</a>',
  '<a href="|a/1|b">x</a>',
  '<a href="@#12">x</a>',
  '<a href="#part">x</a>',
  '<a href="https://a.b/c?d=1">x</a>',
  '<a href="https://a.b/dir=c" title="Dir=c">x</a>',
  '<span class="mention" data-url="!copyCode/" data-hint="Copy">x</span>',
  '<img src="data:image/png;base64,AAAA">',
  '<img src="blob:null/1234">',
  '<img src="file:///home/li/cache/a.png">',
  '<img src="media/emoji/1f600.png" alt="😀">',
])("keeps %s", (html) => expect(sanitizeHTML(html)).toBe(html));

test("formatting that is never closed isn't repeated in each following paragraph", () => {
  const tags = Array.from({ length: 150 }, (_, index) => `<b id="${index}">`);
  const page = document.createElement("div");
  page.innerHTML = sanitizeHTML(`<p>${tags.join("")}a${"<p>x <i>y</i>".repeat(300)}`);
  expect(page.textContent).toBe(`a${"x y".repeat(300)}`);
  expect(page.querySelectorAll("*").length).toBeLessThan(1000);
});

test("deep nesting is shown as text", () => {
  const page = document.createElement("div");
  page.innerHTML = sanitizeHTML(`${"<pre>".repeat(300)}x`);
  expect(page.querySelectorAll("pre")).toHaveLength(50);
  expect(page.textContent).toBe("x");
});

/** Creating the elements would take minutes. */
test.each([
  ["details", "<details open><summary>"],
  ["players", "<video>"],
  ["objects", "<object>"],
  ["lines that take their direction from their text", "<p dir=a&#117;to><bdi>"],
])("thousands of nested %s are shown as text", (_, tag) => {
  const page = document.createElement("div");
  page.innerHTML = sanitizeHTML(`${tag.repeat(4000)}x`);
  expect(page.textContent).toBe("x");
});

/** Otherwise, the layout would take seconds. */
test("very long words are divided between characters", () => {
  for (const text of ["بسم".repeat(13_000), "بس<i></i>".repeat(4000), "🏽".repeat(20_000)]) {
    const page = document.createElement("div");
    page.innerHTML = sanitizeHTML(text);
    expect(page.textContent).toBe(text.replaceAll("<i></i>", ""));
    expect(
      Math.max(...Array.from(page.childNodes, (node) => node.textContent?.length ?? 0)),
    ).toBeLessThanOrEqual(200);
  }
  const word = "😀\u200d😀e\u0301".repeat(400);
  const page = document.createElement("div");
  page.innerHTML = sanitizeHTML(word);
  const pieces = Array.from(page.childNodes, ({ textContent }) => textContent ?? "");
  expect(pieces.join("")).toBe(word);
  expect(pieces.some((piece) => /^[\p{M}\u{dc00}-\u{dfff}]|[\ud800-\udbff]$/u.test(piece))).toBe(
    false,
  );
});

test("only a text whose direction changes all the time is shown in one direction", () => {
  expect(sanitizeHTML("אa".repeat(10_000))).toContain("<bdo");
  expect(sanitizeHTML("שלום עולם ".repeat(10_000))).not.toContain("<bdo");
});

test("long code keeps its lines", () => {
  const html = `<pre><code>${"run(a, b); ".repeat(300)}</code></pre>`;
  expect(sanitizeHTML(html)).toBe(html);
});

test("a long text about directories keeps its formatting", () => {
  const text = "<b>set</b> dir=/tmp".repeat(1000);
  expect(sanitizeHTML(text)).toBe(text);
});

test("a rendered code block isn't changed", () => {
  const html = parse("```js\nif (a < b) run();\n```");
  const page = document.createElement("div");
  page.innerHTML = sanitizeHTML(html);
  const control = page.querySelector(".app-link");
  expect(control?.getAttribute("data-url")).toBe("!copyCode/");
  expect(control?.nextElementSibling?.textContent).toBe("if (a < b) run();");
});
