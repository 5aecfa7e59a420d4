export type TimeUnit = "minute" | "hour" | "day" | "week";

/** Returns the name of a unit behind a number in a language, such as "days" after 3. */
export function nameTimeUnit(unit: TimeUnit, count: number, language: string | undefined): string {
  const format = new Intl.NumberFormat(language, { style: "unit", unit, unitDisplay: "long" });
  const parts = format.formatToParts(count).filter(({ type }) => type === "unit");
  return parts.map(({ value }) => value.trim()).join(" ");
}
