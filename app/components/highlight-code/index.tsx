import { type CSSProperties, memo, useEffect, useState } from "react";
import { decodeEmojiMessage } from "@/components/emoji";
import { classes } from "@/utils/html-helper";
import "./highlight-code.css";
import type { Line, Theme } from "./highlighter";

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

interface Coloured {
  readonly text: string;
  readonly lang: string;
  readonly slices: readonly (readonly Line[])[];
}

const PLAIN = "text";
const FADING: CSSProperties = {
  maskImage: "linear-gradient(to top, transparent, #000 25px)",
};

const Slice = memo(function Slice({ lines }: { lines: readonly Line[] }) {
  return lines.map((line, number) => (
    <span key={number}>
      {number > 0 && "\n"}
      {line.map(({ content, color }, place) => (
        <span key={place} style={{ color }}>
          {content}
        </span>
      ))}
    </span>
  ));
});

const countLines = ({ slices }: Coloured): number =>
  slices.reduce((count, { length }) => count + length, 0);

/** What isn't coloured yet, with the line break before it. */
const restOf = (text: string, lineCount: number): string =>
  lineCount === 0
    ? text
    : text
        .split("\n")
        .slice(lineCount)
        .map((line) => `\n${line}`)
        .join("");

/** The history window has no theme of its own. */
const followsSystem = (): boolean =>
  document.body.dataset.entry === "chathistory" && document.body.classList.contains("os-dark-mode");

/** The colours come slice by slice; until then, and for unknown languages, the text is plain. */
function useColours(text: string, given: string, theme: Theme): Coloured {
  const [coloured, setColoured] = useState<Coloured>({ text, lang: given, slices: [] });
  useEffect(() => {
    let isWanted = true;
    const colour = async (): Promise<void> => {
      if (!text || given === PLAIN) return;
      const { guessLanguage, highlight } = await import("./highlighter");
      if (!isWanted) return;
      const lang = given || guessLanguage(text);
      if (lang === PLAIN) return;
      let place = 0;
      for await (const lines of highlight(text, lang, theme)) {
        if (!isWanted) return;
        const at = place++;
        setColoured((last) => {
          const slices = last.text === text && last.lang === lang ? last.slices : [];
          return { text, lang, slices: [...slices.slice(0, at), lines, ...slices.slice(at + 1)] };
        });
      }
    };
    colour().catch((error: unknown) => console.error("The code stays without colours.", error));
    return () => {
      isWanted = false;
    };
  }, [text, given, theme]);
  return coloured.text === text ? coloured : { text, lang: given, slices: [] };
}

/** A block of source code in the colours of its language. */
function HighlightCode({
  code = "",
  lang,
  decodeEmojiMessage: hasMarkers = false,
  isDark = false,
  fadeBottom = false,
}: HighlightCodeProps) {
  const text = hasMarkers ? decodeEmojiMessage(code) : code;
  const theme = isDark || followsSystem() ? "github-dark" : "github-light";
  const coloured = useColours(text, (lang ?? "").toLowerCase(), theme);
  const name = coloured.lang || PLAIN;
  return (
    <pre
      className={classes("no-margin scrollbar-hover")}
      data-lang={name}
      style={fadeBottom ? FADING : undefined}
    >
      <code className={`lang-${name}`}>
        {coloured.slices.map((lines, place) => (
          <span key={place}>
            {place > 0 && "\n"}
            <Slice lines={lines} />
          </span>
        ))}
        {restOf(text, countLines(coloured))}
      </code>
    </pre>
  );
}

export default memo(HighlightCode);
