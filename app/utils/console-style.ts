/**
 * Console output with styled texts. The methods are added to `console`, so that modules can use
 * them without an import.
 */

declare global {
  interface Console {
    /**
     * Logs one line of texts, each followed by its style. A style is a name, CSS, a list of both,
     * or CSS properties by name.
     */
    color(...textsAndStyles: readonly unknown[]): void;
    /** Opens a collapsed group with a styled title. */
    collapse(...textsAndStyles: readonly unknown[]): void;
  }
}

const BASE_STYLE = "padding: 0 4px; border: 1px solid transparent;";

const COLORS = {
  pink: ["#e91e63", "#ff6090", "#b0003a", "rgba(233, 30, 99, 0.2)"],
  blue: ["#2196f3", "#6ec6ff", "#0069c0", "rgba(33, 150, 243, 0.2)"],
  green: ["#4caf50", "#80e27e", "#087f23", "rgba(76, 175, 80, 0.2)"],
  red: ["#f44336", "#ff7961", "#ba000d", "rgba(244, 67, 54, 0.2)"],
  orange: ["#ff9800", "#ffc947", "#c66900", "rgba(255, 152, 0, 0.2)"],
  deepOrange: ["#ff5722", "#ff8a50", "#c41c00", "rgba(255, 87, 34, 0.2)"],
  purple: ["#9c27b0", "#d05ce3", "#6a0080", "rgba(156, 39, 176, 0.2)"],
  teal: ["#009688", "#52c7b8", "#00675b", "rgba(0, 150, 136, 0.2)"],
  indigo: ["#3f51b5", "#757de8", "#002984", "rgba(63, 81, 181, 0.2)"],
  gray: ["#666", "#999", "#333", "#6663"],
} as const;

const variantsOf = (name: string, [base, light, dark, pale]: readonly string[]) => ({
  [name]: `color: ${base};`,
  [`${name}Light`]: `color: ${light};`,
  [`${name}Dark`]: `color: ${dark};`,
  [`${name}Pale`]: `background: ${pale}; color: ${base}; border-radius: 0 2px 2px 0;`,
  [`${name}Bg`]: `background: ${base}; color: #fff; border-radius: 2px 0 0 2px;`,
  [`${name}BgLight`]: `background: ${light}; color: ${name === "gray" ? "#000" : "#fff"};`,
  [`${name}BgDark`]: `background: ${dark}; color: #fff;`,
  [`${name}Outline`]: `color: ${base}; border-color: ${base};`,
});

const STYLES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    rounded: "border-radius: 3px;",
    block: "display: block;",
    bold: "font-weight: bold;",
    h1: "font-size: 24px; font-weight: bold;",
    h2: "font-size: 20px; font-weight: bold;",
    h3: "font-size: 18px; font-weight: bold;",
    h4: "font-size: 16px; font-weight: bold;",
    h5: "font-size: 14px; font-weight: bold;",
    h6: "font-size: 12px; font-weight: bold;",
    muted: "color: #aaa;",
    ...Object.assign({}, ...Object.entries(COLORS).map(([name, tones]) => variantsOf(name, tones))),
  }),
);

const namedStyle = (style: unknown): string => STYLES.get(String(style)) ?? String(style);

function toCss(style: unknown): string {
  if (Array.isArray(style)) return style.map(namedStyle).join("");
  if (typeof style !== "object" || style === null) return namedStyle(style ?? "");
  return Object.entries(style)
    .map(([name, value]) => `${name}: ${value};`)
    .join("");
}

/** Returns the console's arguments for texts that are each followed by a style. */
export function styledLine(textsAndStyles: readonly unknown[]): readonly string[] {
  if (textsAndStyles.length < 2) return textsAndStyles.map(String);
  const styles = textsAndStyles.filter((_, index) => index % 2 === 1);
  const texts = textsAndStyles
    .filter((_, index) => index % 2 === 0)
    .map(
      (text, index) => `${index < styles.length ? "%c" : ""}${String(text).replaceAll("%", "%%")}`,
    );
  return [texts.join(""), ...styles.map((style) => BASE_STYLE + toCss(style))];
}

console.color = (...textsAndStyles) => console.log(...styledLine(textsAndStyles));
console.collapse = (...textsAndStyles) => console.groupCollapsed(...styledLine(textsAndStyles));
