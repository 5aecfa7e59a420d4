/** Colours of avatars, labels and app icons, computed from a name. */
import type { CSSProperties } from "react";
import { isNullish } from "./check-empty";
import { Color, type ColorSource, isColor } from "./color";

const DEFAULTS = {
  outline: false,
  pale: false,
  dark: false,
  textTint: true,
  backTint: true,
  textColor: "",
  darkText: "#fff",
  lightText: "#333",
  /** Difference between the hues of consecutive codes, in degrees. */
  hueSpace: 43,
  threshold: 0.43,
  darkLight: 0.4,
  paleLight: 0.92,
  saturation: 0.7,
  lightness: 0.6,
};

export interface SkinOptions
  extends Partial<typeof DEFAULTS>,
    Omit<CSSProperties, "color" | keyof typeof DEFAULTS> {
  /** The colour's source: a colour, a text, a number, or "random". */
  readonly code?: string | number | null;
  readonly color?: ColorSource;
  /** Length in pixels, or true for the default. */
  readonly longShadow?: number | boolean;
  readonly name?: string;
}

export const getCodeFromString = (text?: string | null): number => {
  let sum = 0;
  for (let index = 0; index < (text?.length ?? 0); index++) sum += text?.charCodeAt(index) ?? 0;
  return sum;
};

export const generateColorFromNumber = (
  code: number,
  hueSpace = DEFAULTS.hueSpace,
  saturation = DEFAULTS.saturation,
  lightness = DEFAULTS.lightness,
): Color => new Color({ h: (code * hueSpace) % 360, s: saturation, l: lightness });

export const generateColorFromString = (
  text?: string | null,
  hueSpace?: number,
  saturation?: number,
  lightness?: number,
): Color => generateColorFromNumber(getCodeFromString(text), hueSpace, saturation, lightness);

const USUAL_SHADOW_LENGTH = 40;

/** Returns a long shadow towards the lower right. Darkens a colour object that is passed in. */
export function longShadow(
  length: unknown,
  color: ColorSource,
  asText: true,
  amount?: number,
): string;
export function longShadow(
  length: unknown,
  color: ColorSource,
  asText?: false,
  amount?: number,
): { textShadow: string };
export function longShadow(
  length: unknown,
  color: ColorSource,
  asText = false,
  amount = 8,
): string | { textShadow: string } {
  const steps = typeof length === "number" ? length : USUAL_SHADOW_LENGTH;
  const { css } = Color.create(color).darken(amount);
  const textShadow = Array.from(
    { length: steps },
    (_, index) => `${css} ${index + 1}px ${index + 1}px`,
  ).join(",");
  return asText ? textShadow : { textShadow };
}

function colorOfCode(
  code: string | number | null | undefined,
  hueSpace: number,
  saturation: number,
  lightness: number,
): Color {
  if (code === "random") {
    const anyHue = Math.floor(Math.random() * 360);
    return generateColorFromNumber(anyHue, hueSpace, saturation, lightness);
  }
  if (typeof code === "number") {
    return generateColorFromNumber(code, hueSpace, saturation, lightness);
  }
  if (isNullish(code)) return new Color();
  return isColor(code)
    ? new Color(code.trim())
    : generateColorFromString(code, hueSpace, saturation, lightness);
}

export function skinStyle(
  codeOrOptions?: string | number | null | SkinOptions,
  otherOptions: SkinOptions = {},
): CSSProperties {
  const hasOnlyOptions = typeof codeOrOptions === "object" && codeOrOptions !== null;
  const {
    code,
    color,
    name: _name,
    longShadow: shadowLength,
    outline,
    pale,
    dark,
    textTint,
    backTint,
    textColor,
    darkText,
    lightText,
    hueSpace,
    threshold,
    darkLight,
    paleLight,
    saturation,
    lightness,
    ...style
  } = {
    ...DEFAULTS,
    code: "random",
    ...(hasOnlyOptions ? codeOrOptions : { ...otherOptions, code: codeOrOptions }),
  };
  const base = color ? Color.create(color) : colorOfCode(code, hueSpace, saturation, lightness);
  const inTone = (l: number): Color => base.clone().setHsl({ s: saturation, l });
  const variant = dark ? inTone(darkLight) : pale ? inTone(paleLight) : base.clone();

  const readableText = (): string => {
    if (variant.isDark(threshold)) return darkText;
    return textTint ? inTone(darkLight).css : lightText;
  };
  const background = !outline && backTint ? variant : undefined;
  const text = background
    ? textColor || readableText()
    : outline
      ? textColor || (textTint ? variant.css : "")
      : variant.css;
  return {
    ...style,
    ...(background && { backgroundColor: background.css }),
    ...(outline && { borderColor: variant.css }),
    ...(text && { color: text }),
    ...(shadowLength && {
      textShadow: longShadow(shadowLength, background?.clone() ?? null, true),
    }),
  };
}

const skin = { style: skinStyle, longShadow };

export default skin;
