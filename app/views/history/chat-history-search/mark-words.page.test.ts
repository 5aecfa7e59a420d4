import { expect, test } from "vitest";
import { sanitizeHTML } from "@/utils/sanitize-html";
import { markWords } from "./mark-words";

test.each([
  ["words in upper and lower case", "<p>The THEme</p>", "the", "<p>[The] [THE]me</p>"],
  ["no part of an HTML entity", "<p>1 &lt; 2 &amp; 3</p>", "lt amp", "<p>1 &lt; 2 &amp; 3</p>"],
  ["a character that is written as an HTML entity", "1 &lt; 2", "<", "1 [&lt;] 2"],
  ["no part of a tag", '<a class="x">class</a>', "class a", '<a class="x">[class]</a>'],
  [
    "characters with a meaning in regular expressions",
    "f(x)[0]. Yes",
    "( [ .",
    "f[(]x)[[]0][.] Yes",
  ],
  [
    "the longer of two words that start the same",
    "build builder",
    "build builder",
    "[build] [builder]",
  ],
  ["Chinese", "<b>发布说明</b>", "说明", "<b>发布[说明]</b>"],
  ["nothing if only spaces are searched", "a  b", "   ", "a  b"],
  [
    "words without executing anything in the message",
    '<img src="x" onerror="run()">run',
    "run",
    '<img src="x">[run]',
  ],
])("highlights %s", (_, html, words, marked) => {
  const result = sanitizeHTML(markWords(html, words.split(" ")));
  expect(result.replace(/<span class="highlight">(.*?)<\/span>/g, "[$1]")).toBe(marked);
});
