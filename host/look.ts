/**
 * Colours and fonts for menus and message boxes that the host draws. In an application page, the
 * page's own theme takes precedence.
 */
const colors: Record<string, [light: string, dark: string]> = {
  "surface-raised": ["#ffffff", "#2a3336"],
  surface: ["#ffffff", "#20282b"],
  hover: ["#17384514", "#cfe6ee12"],
  press: ["#17384524", "#cfe6ee21"],
  line: ["#dbe2e4", "#333d40"],
  "line-strong": ["#b9c4c8", "#515d61"],
  text: ["#1a2528", "#e0e5e7"],
  "text-secondary": ["#434f54", "#b7bfc2"],
  "text-muted": ["#556368", "#9aa5a9"],
  "text-on-fill": ["#ffffff", "#ffffff"],
  accent: ["#0d6880", "#1b7690"],
  "accent-hover": ["#00596f", "#1f7e99"],
  "accent-active": ["#004c5f", "#14647b"],
  "accent-text": ["#00617a", "#7cc7e0"],
  focus: ["#0d6880", "#7cc7e0"],
};

// No Chinese or Japanese font is named, so that the browser chooses it by the page's language.
const fonts = `"Segoe UI", "Adwaita Sans", Inter, "Ubuntu Sans", Ubuntu, "Noto Sans",
  "Noto Color Emoji", sans-serif`;

/** Declares the variables under new names: "--text" becomes "--own-text". */
export const lookRules = [
  ...Object.entries(colors).map(
    ([name, [light, dark]]) => `--own-${name}: var(--${name}, light-dark(${light}, ${dark}));`,
  ),
  `font: 13px/20px var(--font, ${fonts});`,
  "color: var(--own-text);",
].join("\n");
