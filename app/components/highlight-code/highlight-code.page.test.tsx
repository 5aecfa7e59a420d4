import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import HighlightCode, { type HighlightCodeProps } from ".";

let root: Root | undefined;

afterEach(() => {
  root?.unmount();
  document.body.replaceChildren();
});

function show(props: HighlightCodeProps): HTMLElement {
  const place = document.body.appendChild(document.createElement("div"));
  root = createRoot(place);
  root.render(<HighlightCode {...props} />);
  return place;
}

const coloursIn = (place: Element): Set<string> =>
  new Set([...place.querySelectorAll<HTMLElement>("span")].map(({ style }) => style.color));

test("highlights long code in parts with the same result, and keeps its text", async () => {
  const block = Array.from({ length: 450 }, (_, line) => `  line ${line} of a comment`).join("\n");
  const code = `/*\n${block}\n*/\nconst answer = 42;\n`;
  const place = show({ code, lang: "JS" });
  await vi.waitFor(() => expect(place.querySelector("code")?.className).toBe("lang-js"));
  const colourOf = (text: string): string | undefined =>
    [...place.querySelectorAll("span")].find(
      ({ textContent, children }) => children.length === 0 && textContent?.includes(text),
    )?.style.color;
  await vi.waitFor(() => expect(colourOf("const")).toBe("var(--code-keyword)"));
  expect(colourOf("line 449 ")).toBe("var(--code-comment)");
  expect(place.textContent).toBe(code);
});

/** As one line, it would take minutes. */
test("code in one line whose direction changes all the time can be laid out", async () => {
  const code = "אa(".repeat(200_000);
  const place = show({ code, lang: "text" });
  await vi.waitFor(() => expect(place.textContent).toBe(code));
  expect(place.getBoundingClientRect().height).toBeGreaterThan(0);
});

test("detects the language, and doesn't highlight unknown ones", async () => {
  const plain = show({ code: "print <b>[:cry:]", lang: '"><script>', decodeEmojiMessage: true });
  const code =
    'def greet(name):\n    print("hello", name)\n\nif __name__ == "__main__":\n    greet("x")';
  const guessed = show({ code });
  await vi.waitFor(() => expect(coloursIn(guessed).size).toBeGreaterThan(2));
  expect(guessed.querySelector("pre")?.dataset.lang).toBe("python");
  expect(plain.querySelector("code")?.children).toHaveLength(0);
  expect(plain.textContent).toContain("<b>");
});

test("a text that hangs the highlighter stays plain, and the next one is highlighted", async () => {
  const endless = show({ code: `?${".im ".repeat(50)}1=>`, lang: "csharp" });
  const next = show({ code: "int answer = 42;", lang: "csharp" });
  await vi.waitFor(() => expect(coloursIn(next).size).toBeGreaterThan(1));
  expect(coloursIn(endless).size).toBe(0);
});
