import { expect, test } from "vitest";
import { parse } from "./markdown";
import { sanitizeHTML } from "./sanitize-html";

test.each([
  ["a script", "<script>run()</script>x", "x"],
  ["an event handler", '<img src="x.png" onerror="run()">', '<img src="x.png">'],
  ["a script address", '<a href="java\tscript:run()">x</a>', "<a>x</a>"],
  ["a script address for the link dispatcher", '<i data-url="javascript:run()">x</i>', "<i>x</i>"],
  ["a page address", '<a href="data:text/html,x">x</a>', "<a>x</a>"],
  ["a stylesheet", "<style>*{color:red}</style>x", "x"],
  ["a frame", '<iframe src="https://a.b"></iframe>x', "x"],
  ["a form", '<form action="https://a.b">x</form>', "x"],
  ["a file of another machine", '<img src="file://host/a.png">', "<img>"],
  ["the same, shorter", '<img src="//host/a.png">', "<img>"],
  ["the same, longer", '<img src="file:////host/a.png">', "<img>"],
  ["a link to a file", '<a href="file:///etc/passwd">x</a>', "<a>x</a>"],
  [
    "a style that covers the window or holds it up",
    '<p style="position: fixed; columns: 2; color: red; background-image: url(https://a.b/c)">x</p>',
    '<p style="color: red;">x</p>',
  ],
  [
    "a layer that a click lays over the window",
    '<button popovertarget="user-content-a">x</button><p popover="" id="a">y</p>',
    '<button>x</button><p id="user-content-a">y</p>',
  ],
  [
    "a dialog over the window",
    '<button command="show-modal" commandfor="user-content-a">x</button>',
    '<button command="show-modal">x</button>',
  ],
  ["a click on a field of the window", '<label for="fileOpenButton">x</label>', "<label>x</label>"],
  ["the link of an image map", '<map><area href="https://a.b"></map>', "<map></map>"],
  ["a drawing", "<svg><filter></filter></svg>x", "x"],
  ["a drawing as a picture", '<img src=" data:image/svg+xml,x">', "<img>"],
  ["a picture behind a field", '<input type="image" src="a.png">', '<input type="image">'],
  [
    "sound that begins by itself",
    '<audio autoplay src="a.mp3"></audio>',
    '<audio src="a.mp3"></audio>',
  ],
])("removes %s", (_, html, expected) => expect(sanitizeHTML(html)).toBe(expected));

test.each([
  '<a href="krt://showMemberProfile/12">x</a>',
  '<a href="!openFile/5" class="app-link">x</a>',
  '<a href="|a/1|b">x</a>',
  '<a href="@#12">x</a>',
  '<a href="#part">x</a>',
  '<a href="https://a.b/c?d=1">x</a>',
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

const nest = (tag: string, depth: number): string => `${`<${tag}>`.repeat(depth)}x`;

test.each([
  ["deep nesting", nest("pre", 300), "pre", 50],
  ["a wide table", `<table><tr>${"<td>x".repeat(201)}</table>`, "td", 0],
  [
    "cells that stretch",
    `<table>${'<tr><td colspan="99" rowspan="99">x'.repeat(9)}</table>`,
    "td",
    0,
  ],
  ["many columns without cells", `<table><col span="201"><tr><td>x</table>`, "td", 0],
  ["many players", '<video src="x"></video>'.repeat(20), "video", 5],
  ["many pictures", '<img alt="x">'.repeat(300), "img", 200],
])("%s is shown as text", (_, html, selector, count) => {
  const page = document.createElement("div");
  page.innerHTML = sanitizeHTML(html);
  expect(page.querySelectorAll(selector).length).toBe(count);
  expect(page.textContent).toContain("x");
});

test("a rendered code block isn't changed", () => {
  const html = parse("```js\nif (a < b) run();\n```");
  const page = document.createElement("div");
  page.innerHTML = sanitizeHTML(html);
  const control = page.querySelector(".app-link");
  expect(control?.getAttribute("data-url")).toBe("!copyCode/");
  expect(control?.nextElementSibling?.textContent).toBe("if (a < b) run();");
});
