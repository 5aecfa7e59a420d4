import { expect, test } from "vitest";
import { sanitizeHTML } from "@/utils/sanitize-html";
import { markWords } from "./mark-words";

test.each([
  ["whatever its case", "<p>The THEme</p>", "the", "<p>[The] [THE]me</p>"],
  ["not within a character's name", "<p>1 &lt; 2 &amp; 3</p>", "lt amp", "<p>1 &lt; 2 &amp; 3</p>"],
  ["a character with a name", "1 &lt; 2", "<", "1 [&lt;] 2"],
  ["not within a tag", '<a class="x">class</a>', "class a", '<a class="x">[class]</a>'],
  ["characters of patterns", "f(x)[0]. Yes", "( [ .", "f[(]x)[[]0][.] Yes"],
  ["the longer of two words", "build builder", "build builder", "[build] [builder]"],
  ["Chinese", "<b>发布说明</b>", "说明", "<b>发布[说明]</b>"],
  ["nothing for blanks", "a  b", "   ", "a  b"],
  ["and lets nothing run", '<img src="x" onerror="run()">run', "run", '<img src="x">[run]'],
])("highlights %s", (_, html, words, marked) => {
  const result = sanitizeHTML(markWords(html, words.split(" ")));
  expect(result.replace(/<span class="highlight">(.*?)<\/span>/g, "[$1]")).toBe(marked);
});
