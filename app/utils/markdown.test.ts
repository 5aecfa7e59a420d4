import { expect, test } from "vitest";
import { setCopyCodeHint } from "./copy-code-hint";
import { parse } from "./markdown";
import mdiFileIcon from "./mdi-file-icon";

test("a single line break stays a line break", () => {
  expect(parse("one\ntwo")).toBe("<p>one<br>two</p>\n");
});

test("a code block contains a copy button before its text", () => {
  setCopyCodeHint(() => 'Copy "code"');
  const html = parse("```c title\n<b>&'\"\n```");
  expect(html).toMatch(/^<pre class="code-block" data-lang="c">/);
  expect(html).toContain('data-hint="Copy &quot;code&quot;"');
  expect(html).toContain('</div><code data-lang="c">&lt;b&gt;&amp;&#39;&quot;</code></pre>');
  expect(parse("    indented")).not.toContain("data-lang");
});

test.each([
  ["**注意：**明天", "<strong>注意：</strong>明天"],
  ["**注意：**明天**三點**", "<strong>注意：</strong>明天<strong>三點</strong>"],
  ["明日の**「会議」**は3時", "明日の<strong>「会議」</strong>は3時"],
  ["**注意：`**`明天", "**注意：<code>**</code>明天"],
  ["2 ** 三：**四", "2 ** 三：**四"],
])("bold text of languages without spaces: %s", (text, html) => {
  expect(parse(text)).toBe(`<p>${html}</p>\n`);
});

test("a tag without its end doesn't hide the rest of a file", () => {
  expect(parse("the <title> of <x-y>")).toBe("<p>the &lt;title> of <x-y></p>\n");
});

test.each([
  ["，谢谢", "，谢谢"],
  ["这个**重要**", "这个<strong>重要</strong>"],
  ["をご覧ください", "をご覧ください"],
  ['","b":1}', "&quot;,&quot;b&quot;:1}"],
])("a link ends before %s", (rest, html) => {
  const link = '<a href="https://a.b/c">https://a.b/c</a>';
  expect(parse(`https://a.b/c${rest}`)).toBe(`<p>${link}${html}</p>\n`);
  expect(parse("https://a.b/é")).toBe('<p><a href="https://a.b/%C3%A9">https://a.b/é</a></p>\n');
});

test.each([
  ["quotes", ">".repeat(5000), ""],
  ["lists", "- ".repeat(5000), ""],
  ["quoted lists", "> 1. ".repeat(5000), ""],
  ["lists with a second line", "- ".repeat(100_000), "\nof the same item"],
  ["stars", "*".repeat(5000), "*".repeat(5000)],
  ["text with nested strikethrough and bold", "~~a **b ".repeat(2000), "c** c~~ ".repeat(2000)],
])("a deeply nested message can be displayed: %s", (_, before, after) => {
  expect(parse(`${before}word${after}`)).toContain("word");
  expect(parse("> *a*")).toBe("<blockquote>\n<p><em>a</em></p>\n</blockquote>\n");
});

test("a quote that continues beyond the deepest level is shown as text", () => {
  expect(parse(`${">".repeat(150)}a\nlast words`)).toContain("last words");
});

test("a long address that is defined once can't be repeated thousands of times", () => {
  const html = parse(`[a]: http://${"x".repeat(50_000)}\n\n${"[a] ".repeat(5000)}`);
  expect(html).toContain("<a href=");
  expect(html.length).toBeLessThan(2_000_000);
});

/** Searching for the end of each mark would take minutes here. */
test.each([
  ["emphasis", "*a_"],
  ["crossed emphasis", "a~*"],
  ["quotes", ">>\n|-|-|\n"],
  ["underlines", "- $=!\n|-|-|\n\\"],
  ["tables", "\n|-|-|\n- "],
])("%s without an end are shown as text", (_, piece) => {
  expect(parse(piece.repeat(10_000).slice(0, 100_000))).toContain("<");
  expect(parse("a *b* ~~c~~\n\n|d|e|\n|-|-|\n|f|")).toContain("<td></td>");
});

test("a table with very many empty cells is shown as text", () => {
  const table = `|${"a|".repeat(150)}\n|${"-|".repeat(150)}\n${"|\n".repeat(2000)}`;
  expect(parse(table)).not.toContain("<table>");
});

test.each([
  ["Report.PDF", "sprite-file-pdf"],
  ["photo.JPeG", "file-image"],
  ["archive.tar.gz", "file-outline"],
  ["Makefile", "file-outline"],
  ["txt", "file-outline"],
  ["name.", "file-outline"],
])("icon of %s", (name, icon) => expect(mdiFileIcon(name)).toBe(icon));
