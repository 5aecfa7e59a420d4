import { useEffect, useState } from "react";

/** The text of a window, or a function that loads it and can show warnings in the window. */
export type TextSource = string | ((warn?: (text: string) => void) => unknown);

/** Null while the text is loading. */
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
