import { z } from "zod";

/**
 * One way to misbehave. `on` is a method or an HTTP path. A rule for the request acts before the
 * server runs it, a rule for the reply afterwards.
 */
export const ruleSchema = z.strictObject({
  on: z.string(),
  part: z.enum(["request", "reply", "push"]).default("reply"),
  /** Limits the rule to one person. */
  account: z.string().optional(),
  /** Number of messages that pass before the rule applies. */
  skip: z.int().min(0).default(0),
  /** Number of uses after which the rule ends. Default: never. */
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
  /** For "delay". */
  milliseconds: z.int().min(0).default(0),
  /** For "fail". */
  message: z.string().default("The server was told to fail."),
  /** For "status" (HTTP) and "close" (socket). */
  code: z.int().optional(),
  /** For "data": replaces the reply's data. For "raw": replaces the whole frame, as text. */
  data: z.unknown().optional(),
});

export type RuleInput = z.input<typeof ruleSchema>;
export type Rule = z.output<typeof ruleSchema>;
type Part = Rule["part"];

export class Rules {
  private readonly rules = new Set<Rule>();

  /** Adds a rule. Returns a function that removes it. */
  add(input: RuleInput): () => void {
    const rule = ruleSchema.parse(input);
    rule.on = rule.on.toLowerCase().replace(/^\//, "");
    this.rules.add(rule);
    return () => this.rules.delete(rule);
  }

  clear(): void {
    this.rules.clear();
  }

  /** Finds the rule for a message and counts its use. */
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
