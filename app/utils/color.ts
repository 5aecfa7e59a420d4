/**
 * Reads colours from texts, numbers and objects, changes them and writes them as CSS. A `Color`
 * stores only red, green, blue and opacity; hue, saturation and lightness are computed from these
 * at each reading and converted back at each change. All changes end in the `rgb` setter, which
 * limits the values and rounds the channels down. Chained changes of hue or lightness can
 * therefore drift slightly from the exact result.
 */
export interface RgbColor {
  readonly r: number;
  readonly g: number;
  readonly b: number;
  readonly a: number;
}

export interface HslColor {
  /** In degrees, 0 to 360. */
  readonly h: number;
  /**
   * Saturation and lightness are fractions from 0 to 1, whereas the methods of `Color` take
   * percentages.
   */
  readonly s: number;
  readonly l: number;
  readonly a: number;
}

export type ColorSource = string | number | Color | Partial<RgbColor> | Partial<HslColor> | null;

const clamp = (value: number, max: number): number => Math.min(Math.max(value, 0), max);

/**
 * Knows only lower-case digits, so texts must be converted before the test.
 */
const HEX_PATTERN = /^#(?:[\da-f]{3}|[\da-f]{6})$/;

export function hexToRgb(text: string): RgbColor {
  const hex = text.toLowerCase();
  if (!HEX_PATTERN.test(hex)) throw new Error(`Wrong hex string! (hex: ${text})`);
  // Doubles each digit of the short form: "#f0a" becomes "#ff00aa", which is 255, 0 and 170.
  const digits = hex.length === 4 ? hex.replace(/[\da-f]/g, "$&$&") : hex;
  const channel = (start: number): number => Number.parseInt(digits.slice(start, start + 2), 16);
  return { r: channel(1), g: channel(3), b: channel(5), a: 1 };
}

export const isColor = (text: string): boolean =>
  text.toLowerCase() === "transparent" || HEX_PATTERN.test(text.trim().toLowerCase());

/** Removes floating-point errors, because channels are rounded down later. */
const toChannel = (part: number): number => Number((part * 255).toFixed(6));

/**
 * Missing saturation and lightness count as 1, and full lightness is white whatever the hue. For h
 * 0, s 1 and l 0.5, `high` is 1 and `low` is 0; red lies a third of a turn ahead and gets `high`,
 * green and blue get `low`, which gives 255, 0, 0.
 */
export function hslToRgb({ h, s = 1, l = 1, a = 1 }: Partial<HslColor>): RgbColor {
  const hue = ((h ?? 0) % 360) / 360;
  const saturation = clamp(s, 1);
  const lightness = clamp(l, 1);
  const high =
    lightness <= 0.5
      ? lightness * (1 + saturation)
      : lightness + saturation - lightness * saturation;
  const low = 2 * lightness - high;
  const channel = (turn: number): number => {
    // The shift by a third can leave the range from 0 to 1, so one turn is added or removed.
    const part = turn < 0 ? turn + 1 : turn > 1 ? turn - 1 : turn;
    if (6 * part < 1) return toChannel(low + (high - low) * 6 * part);
    if (2 * part < 1) return toChannel(high);
    if (3 * part < 2) return toChannel(low + (high - low) * (2 / 3 - part) * 6);
    return toChannel(low);
  };
  return { r: channel(hue + 1 / 3), g: channel(hue), b: channel(hue - 1 / 3), a: clamp(a, 1) };
}

function rgbToHsl({ r, g, b, a }: RgbColor): HslColor {
  const [red, green, blue] = [r / 255, g / 255, b / 255];
  const max = Math.max(red, green, blue);
  const min = Math.min(red, green, blue);
  const l = (max + min) / 2;
  // Greys have no hue, and their span of 0 would be a divisor below.
  if (max === min) return { h: 0, s: 0, l, a };
  const span = max - min;
  const s = l > 0.5 ? span / (2 - max - min) : span / (max + min);
  // Counts sixths of the colour circle from red at 0, green at 2 and blue at 4. The 6 avoids
  // negative hues: magenta gives -1 + 6 = 5, which is 300 degrees.
  const sixths =
    max === red
      ? (green - blue) / span + (green < blue ? 6 : 0)
      : max === green
        ? (blue - red) / span + 2
        : (red - green) / span + 4;
  return { h: (sixths / 6) * 360, s, l, a };
}

/**
 * Undoes the sRGB curve, because luminance is a weighted sum of linear light.
 */
const linear = (channel: number): number => {
  const part = channel / 255;
  return part <= 0.03928 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
};

const toHexDigits = (channel: number): string => channel.toString(16).padStart(2, "0");

/** A colour. Its methods change the instance and return it, so that calls can be chained. */
export class Color {
  private channels: RgbColor = { r: 0, g: 0, b: 0, a: 1 };

  constructor(source?: ColorSource, g = 0, b = 0, a = 1) {
    if (typeof source === "string") {
      this.rgb = source.toLowerCase() === "transparent" ? { a: 0 } : hexToRgb(source);
    } else if (typeof source === "number") {
      this.rgb = { r: source, g, b, a };
    } else if (source && "h" in source) {
      // An opacity in the object replaces the argument `a`, as it is spread later. The hue is
      // limited here, not wrapped.
      this.rgb = hslToRgb({ a, ...source, h: clamp(source.h ?? 0, 360) });
    } else if (source) {
      // Another `Color` is read here too, through its getters, since it has no property `h`.
      // Missing channels stay undefined and keep their initial 0, so `{ g: 255 }` is pure green.
      const { r, g: green, b: blue, a: alpha = a }: Partial<RgbColor> = source;
      this.rgb = { r, g: green, b: blue, a: alpha };
    }
  }

  /** Returns the value itself if it is a colour already. */
  static create(source?: ColorSource, g?: number, b?: number, a?: number): Color {
    // A given instance isn't copied, so changes to the result also change the argument.
    return source instanceof Color ? source : new Color(source, g, b, a);
  }

  get rgb(): RgbColor {
    return this.channels;
  }

  set rgb(parts: { readonly [Part in keyof RgbColor]?: number | undefined }) {
    const { r, g, b, a } = this.channels;
    // Missing parts keep their present value. A new object is stored, so one read earlier through
    // `rgb` doesn't change.
    this.channels = {
      r: Math.floor(clamp(parts.r ?? r, 255)),
      g: Math.floor(clamp(parts.g ?? g, 255)),
      b: Math.floor(clamp(parts.b ?? b, 255)),
      a: clamp(parts.a ?? a, 1),
    };
  }

  setRgb(parts: Partial<RgbColor>): this {
    this.rgb = parts;
    return this;
  }

  get r(): number {
    return this.channels.r;
  }

  set r(r: number) {
    this.rgb = { r };
  }

  get g(): number {
    return this.channels.g;
  }

  set g(g: number) {
    this.rgb = { g };
  }

  get b(): number {
    return this.channels.b;
  }

  set b(b: number) {
    this.rgb = { b };
  }

  get a(): number {
    return this.channels.a;
  }

  set a(a: number) {
    this.rgb = { a };
  }

  get R(): number {
    return this.r;
  }

  set R(r: number) {
    this.r = r;
  }

  get G(): number {
    return this.g;
  }

  set G(g: number) {
    this.g = g;
  }

  get B(): number {
    return this.b;
  }

  set B(b: number) {
    this.b = b;
  }

  get A(): number {
    return this.a;
  }

  set A(a: number) {
    this.a = a;
  }

  get hsl(): HslColor {
    return rgbToHsl(this.channels);
  }

  /**
   * Missing parts get the defaults of `hslToRgb`, including an opacity of 1. `setHsl` keeps the
   * present values instead.
   */
  set hsl(color: Partial<HslColor>) {
    this.rgb = hslToRgb(color);
  }

  setHsl(parts: Partial<HslColor>): this {
    this.hsl = { ...this.hsl, ...parts };
    return this;
  }

  get H(): number {
    return this.hsl.h;
  }

  set H(h: number) {
    this.setHsl({ h: clamp(h, 360) });
  }

  get S(): number {
    return this.hsl.s;
  }

  set S(s: number) {
    this.setHsl({ s: clamp(s, 1) });
  }

  get L(): number {
    return this.hsl.l;
  }

  set L(l: number) {
    this.setHsl({ l: clamp(l, 1) });
  }

  /** Relative luminance, 0 to 1. */
  get luma(): number {
    // The weights add up to 1, so white gives 1 and black 0. Opacity has no influence.
    return 0.2126 * linear(this.r) + 0.7152 * linear(this.g) + 0.0722 * linear(this.b);
  }

  get hex(): string {
    return `#${toHexDigits(this.r)}${toHexDigits(this.g)}${toHexDigits(this.b)}`;
  }

  get css(): string {
    // `hex` has no place for opacity, so it serves only opaque colours.
    if (this.a === 0) return "transparent";
    return this.a < 1 ? `rgba(${this.r},${this.g},${this.b},${this.a})` : this.hex;
  }

  /**
   * Subtracts points of lightness, not a share of it: 10 turns 0.5 into 0.4.
   */
  darken(percent: number): this {
    return this.lightness(-percent);
  }

  lighten(percent: number): this {
    return this.lightness(percent);
  }

  /** Sets the opacity to a percentage. */
  fade(percent: number): this {
    return this.setRgb({ a: percent / 100 });
  }

  spin(degrees: number): this {
    const hue = (this.H + degrees) % 360;
    // The remainder keeps its sign, so a hue of 10 turned by -30 gives -20, and a full turn makes
    // it 340.
    return this.setHsl({ h: hue < 0 ? hue + 360 : hue });
  }

  saturate(percent: number): this {
    return this.setHsl({ s: clamp(this.S + percent / 100, 1) });
  }

  lightness(percent: number): this {
    return this.setHsl({ l: clamp(this.L + percent / 100, 1) });
  }

  /** Returns a readable text colour for this background. */
  contrast(dark: ColorSource = "#000", light: ColorSource = "#fff", threshold?: number): Color {
    const [first, second] = [Color.create(dark), Color.create(light)];
    // Sorted by luminance, so the two colours may be passed in either order.
    const [darker, lighter] = first.luma > second.luma ? [second, first] : [first, second];
    // Below half opacity the darker text is chosen, whatever the channels are.
    return this.a >= 0.5 && this.isDark(threshold) ? lighter : darker;
  }

  isDark(threshold = 0.43): boolean {
    return this.luma < threshold;
  }

  clone(): Color {
    return new Color(this.channels);
  }
}

export default Color;
