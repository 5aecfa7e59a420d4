import { type CSSProperties, memo, useLayoutEffect, useRef, useState } from "react";
import { decodeEmojiMessage } from "@/components/emoji";
import { cutText } from "@/utils/cut-text";
import { isDarkPage } from "@/utils/dark-page";
import { drawColoured, drawPlain } from "./code-parts";
import "./highlight-code.css";
import { highlight } from "./highlighter";

export interface HighlightCodeProps {
  code?: string;
  /** Name of the language. It is detected by default. */
  lang?: string | null | undefined;
  /** Replaces the emoji markers of code messages. */
  decodeEmojiMessage?: boolean;
  isDark?: boolean;
  /** Fades the last line, because more code follows. */
  fadeBottom?: boolean;
}

const PLAIN = "text";
const FADING: CSSProperties = {
  maskImage: "linear-gradient(to top, transparent, #000 25px)",
};

/** The history window doesn't have its own theme setting. */
const followsSystem = (): boolean => document.body.dataset.entry === "chathistory" && isDarkPage();

/**
 * A block of highlighted source code. It is shown without colours until the highlighter is ready.
 */
function HighlightCode({
  code = "",
  lang,
  decodeEmojiMessage: hasMarkers = false,
  isDark = false,
  fadeBottom = false,
}: HighlightCodeProps) {
  const text = (hasMarkers ? decodeEmojiMessage(code) : code).replaceAll("\r\n", "\n");
  const given = lang?.toLowerCase() ?? "";
  const theme = isDark || followsSystem() ? "github-dark" : "github-light";
  const [guessed, setGuessed] = useState(PLAIN);
  const name = given || guessed;
  const holder = useRef<HTMLElement>(null);

  useLayoutEffect(() => {
    if (holder.current) drawPlain(holder.current, cutText(text));
  }, [text]);
  // Not later, because an answer about the previous text would be drawn into this one.
  useLayoutEffect(() => {
    if (given === PLAIN) return undefined;
    const { length } = cutText(text);
    let index = 0;
    return highlight({ code: text, lang: given, theme }, ({ lang: found, lines }) => {
      if (found) setGuessed(found);
      if (!lines || !holder.current) return;
      drawColoured(length > 1 ? holder.current.children[index] : holder.current, lines);
      index += 1;
    });
  }, [text, given, theme]);

  return (
    <pre
      className="no-margin scrollbar-hover"
      data-lang={name}
      style={fadeBottom ? FADING : undefined}
    >
      <code ref={holder} className={`lang-${name}`} />
    </pre>
  );
}

export default memo(HighlightCode);
