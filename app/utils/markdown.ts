/**
 * The one Markdown renderer. Its result still holds the HTML that stood in the text: it enters a
 * page through `sanitizeHTML` only.
 */
import { Marked, Tokenizer } from "marked";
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

/** Deeper than anybody reads. */
const MAX_NESTING = 100;

/**
 * Takes signs beyond that depth as text: without a limit one line of a thousand ">" overflows the
 * stack, and whoever shows that message fails with it.
 */
class LimitedTokenizer extends Tokenizer {
  private depth = 0;

  override blockquote(source: string) {
    return this.nest(() => super.blockquote(source));
  }

  override list(source: string) {
    return this.nest(() => super.list(source));
  }

  override emStrong(source: string, maskedSource: string, previous?: string) {
    return this.nest(() => super.emStrong(source, maskedSource, previous));
  }

  override del(source: string, maskedSource: string, previous?: string) {
    return this.nest(() => super.del(source, maskedSource, previous));
  }

  private nest<Token>(read: () => Token): Token | undefined {
    if (this.depth === MAX_NESTING) return undefined;
    this.depth++;
    try {
      return read();
    } finally {
      this.depth--;
    }
  }
}

const renderer = new Marked({
  breaks: true,
  gfm: true,
  renderer: { code: ({ text, lang }) => renderCode(text, lang) },
}).setOptions({ tokenizer: new LimitedTokenizer() });

export const parse = (text: string): string => renderer.parse(text, { async: false });

const markdown = { parse };

export default markdown;
