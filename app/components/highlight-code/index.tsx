import { type CSSProperties, memo, useEffect, useLayoutEffect, useRef, useState } from "react";
import { decodeEmojiMessage } from "@/components/emoji";
import { cutIntoSlices, drawColoured, drawPlain } from "./code-parts";
import "./highlight-code.css";
import type { Theme } from "./highlighter";

export interface HighlightCodeProps {
  code?: string;
  /** The name of its language; guessed unless set. */
  lang?: string | null | undefined;
  /** The text holds emoji as messages carry them. */
  decodeEmojiMessage?: boolean;
  isDark?: boolean;
  /** There is more below. */
  fadeBottom?: boolean;
}

const PLAIN = "text";
const FADING: CSSProperties = {
  maskImage: "linear-gradient(to top, transparent, #000 25px)",
};

/** The history window has no theme of its own. */
const followsSystem = (): boolean =>
  document.body.dataset.entry === "chathistory" && document.body.classList.contains("os-dark-mode");

const reportFailure = (error: unknown): void =>
  console.error("The code stays without colours.", error);

/** A block of source code in the colours of its language. Until they are there, the text is plain. */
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
  // Apart from the colours: another theme asks for no other guess.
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
