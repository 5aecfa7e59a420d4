import { z } from "zod";

/**
 * One way to misbehave. `on` is a method or an HTTP path. A lost request was never stored, a lost
 * reply was.
 */
export const ruleSchema = z.strictObject({
  on: z.string(),
  part: z.enum(["request", "reply", "push"]).default("reply"),
  /** Only for this person; otherwise for everybody. */
  account: z.string().optional(),
  /** Lets so many pass first. */
  skip: z.int().min(0).default(0),
  /** Ends after so many; without it, it stays. */
  times: z.int().min(1).optional(),
  do: z.enum([
    "drop",
    "delay",
    "double",
    "fail",
    "status",
    "close",
    "no rid",
    "data",
    "raw",
    "cut off",
    "compressed",
    "without length",
  ]),
  /** For "delay": how long. */
  milliseconds: z.int().min(0).default(0),
  /** For "fail". */
  message: z.string().default("The server was told to fail."),
  /** For "status" (HTTP) and "close" (socket). */
  code: z.int().optional(),
  /** For "data": what goes out in place of the data. For "raw": the bytes of the frame, as text. */
  data: z.unknown().optional(),
});

export type RuleInput = z.input<typeof ruleSchema>;
export type Rule = z.output<typeof ruleSchema>;
type Part = Rule["part"];

export class Rules {
  private readonly rules = new Set<Rule>();

  /** Adds a rule and gives back the way to end it. */
  add(input: RuleInput): () => void {
    const rule = ruleSchema.parse(input);
    rule.on = rule.on.toLowerCase().replace(/^\//, "");
    this.rules.add(rule);
    return () => this.rules.delete(rule);
  }

  clear(): void {
    this.rules.clear();
  }

  /** The rule that this message falls under, counted as used. */
  take(part: Part, on: string, account: string): Rule | undefined {
    for (const rule of this.rules) {
      if (rule.part !== part || rule.on !== on.toLowerCase()) continue;
      if (rule.account !== undefined && rule.account !== account) continue;
      if (rule.skip > 0) {
        rule.skip--;
        continue;
      }
      if (rule.times !== undefined && --rule.times === 0) this.rules.delete(rule);
      return rule;
    }
    return undefined;
  }

  takeHttp(path: string): Rule | undefined {
    return this.take("request", path, "") ?? this.take("reply", path, "");
  }
}
