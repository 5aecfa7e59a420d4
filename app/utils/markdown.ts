/**
 * The one Markdown renderer. Its result still holds the HTML that stood in the text: it enters a
 * page through `sanitizeHTML` only.
 */
import { Marked } from "marked";
import { getCopyCodeHint } from "./copy-code-hint";
import { escapeAttribute } from "./html-helper";

/** The copy command takes the text of the element after the control: the code has to follow it. */
function renderCode(code: string, infoText = ""): string {
  const [language] = infoText.trim().split(/\s/);
  const languageMark = language ? ` data-lang="${escapeAttribute(language)}"` : "";
  const hint = escapeAttribute(getCopyCodeHint());
  return [
    `<pre class="code-block"${languageMark}>`,
    `<div class="hint--left btn-copy-code app-link" data-url="!copyCode/" data-hint="${hint}">`,
    '<button type="button" class="btn iconbutton -rounded primary-pale text-primary">',
    '<i class="icon mdi mdi-code-not-equal-variant icon-2x"></i></button></div>',
    `<code${languageMark}>${escapeAttribute(code)}</code></pre>\n`,
  ].join("");
}

const renderer = new Marked({
  breaks: true,
  gfm: true,
  renderer: { code: ({ text, lang }) => renderCode(text, lang) },
});

export const parse = (text: string): string => renderer.parse(text, { async: false });

const markdown = { parse };

export default markdown;
