import { useState, useSyncExternalStore } from "react";
import Button from "@/components/button";
import type { SampleSet } from "@/components/samples";
import HighlightCode, { type HighlightCodeProps } from ".";

const CODE = `/** Waits, then tries again. */
export async function retry<T>(task: () => Promise<T>, times = 3): Promise<T> {
  try {
    return await task();
  } catch (error) {
    if (times <= 1) throw error;
    return retry(task, times - 1); // ^TAVO_EMOJI:smile:$
  }
}`;

const FOLDED = `def greet(name):
    print("hello", name)

if __name__ == "__main__":
    greet("Tavrix")
    greet("Ming")
    greet("Ruth")
    greet("Mika")`;

/** The background that messages use for code. */
const frame = {
  padding: "0.4rem 0.6rem",
  borderRadius: "var(--radius)",
  background: "var(--surface-sunken)",
};

function watchTheme(listener: () => void): () => void {
  const observer = new MutationObserver(listener);
  observer.observe(document.body, { attributeFilter: ["class"] });
  return () => observer.disconnect();
}
const isPageDark = () => document.body.classList.contains("os-dark-mode");

function Code(props: Omit<HighlightCodeProps, "isDark">) {
  return <HighlightCode {...props} isDark={useSyncExternalStore(watchTheme, isPageDark)} />;
}

function LongCode() {
  const [isShown, setShown] = useState(false);
  const lines = Array.from({ length: 10_000 }, (_, index) => `const line${index} = "${index}";`);
  if (!isShown) return <Button label="10,000 lines" onClick={() => setShown(true)} />;
  return (
    <div style={{ ...frame, height: "10rem", overflow: "auto" }}>
      <Code code={lines.join("\n")} lang="ts" />
    </div>
  );
}

export default {
  title: "Code",
  samples: {
    typescript: {
      title: "TypeScript",
      wide: true,
      draw: () => (
        <div style={frame}>
          <Code code={CODE} lang="ts" decodeEmojiMessage />
        </div>
      ),
    },
    folded: {
      title: "Folded, language guessed",
      draw: () => (
        <div style={{ ...frame, height: "6rem", overflow: "hidden" }}>
          <Code code={FOLDED} fadeBottom />
        </div>
      ),
    },
    plain: {
      title: "Unknown language",
      draw: () => (
        <div style={frame}>
          <Code code={'local x = "plain"'} lang="text" />
        </div>
      ),
    },
    long: { title: "Long", draw: LongCode },
  },
} satisfies SampleSet;
