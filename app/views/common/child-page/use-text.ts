import { useEffect, useState } from "react";

/** What a window shows: a text, or a function that fetches it and hands its warnings to the window. */
export type TextSource = string | ((warn?: (text: string) => void) => unknown);

/** Null while it loads. */
export type LoadedText = { readonly text: string } | "failed" | null;

async function readText(source: TextSource, warn?: (text: string) => void): Promise<string> {
  return String((typeof source === "string" ? source : await source(warn)) ?? "");
}

export function useText(source: TextSource | undefined, warn?: (text: string) => void): LoadedText {
  const [loaded, setLoaded] = useState<LoadedText>(() =>
    typeof source === "string" ? { text: source } : null,
  );
  useEffect(() => {
    if (typeof source === "string") return;
    readText(source ?? "", warn).then(
      (text) => setLoaded({ text }),
      (error: unknown) => {
        console.error("The text can't be loaded.", error);
        setLoaded("failed");
      },
    );
  }, [source, warn]);
  return loaded;
}
