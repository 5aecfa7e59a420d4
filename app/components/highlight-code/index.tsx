import { type CSSProperties, memo, useEffect, useLayoutEffect, useRef, useState } from "react";
import { decodeEmojiMessage } from "@/components/emoji";
import { isDarkPage } from "@/utils/dark-page";
import { cutIntoSlices, drawColoured, drawPlain } from "./code-parts";
import "./highlight-code.css";
import type { Theme } from "./highlighter";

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

const reportFailure = (error: unknown): void =>
  console.error("The code can't be highlighted.", error);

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
  const text = hasMarkers ? decodeEmojiMessage(code) : code;
  const given = lang?.toLowerCase() ?? "";
  const theme: Theme = isDark || followsSystem() ? "github-dark" : "github-light";
  const [guessed, setGuessed] = useState({ text: "", lang: PLAIN });
  const name = given || (guessed.text === text ? guessed.lang : PLAIN);
  const holder = useRef<HTMLElement>(null);

  useLayoutEffect(() => {
    if (holder.current) drawPlain(holder.current, cutIntoSlices(text));
  }, [text]);
  // A separate effect, because another theme doesn't require another detection.
  useEffect(() => {
    if (!text || given) return;
    let isWanted = true;
    const guess = async (): Promise<void> => {
      const { guessLanguage } = await import("./highlighter");
      if (isWanted) setGuessed({ text, lang: guessLanguage(text) });
    };
    guess().catch(reportFailure);
    return () => {
      isWanted = false;
    };
  }, [text, given]);
  useEffect(() => {
    if (!text || name === PLAIN) return;
    let isWanted = true;
    const colour = async (): Promise<void> => {
      const { highlight } = await import("./highlighter");
      const slices = cutIntoSlices(text);
      let index = 0;
      for await (const lines of highlight(slices, name, theme)) {
        if (!isWanted || !holder.current) return;
        drawColoured(holder.current, lines, index, slices.length);
        index += 1;
      }
    };
    colour().catch(reportFailure);
    return () => {
      isWanted = false;
    };
  }, [text, name, theme]);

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
