import { toSearchText } from "./search-text";

export interface MatchRule {
  /** Name of the field to search. */
  readonly name: string;
  /** Score if the field equals the word. */
  readonly equal?: number;
  /** Score if the field contains the word. */
  readonly include?: number;
  /** The rule only applies to words with this prefix, and searches for the rest. */
  readonly prefix?: string;
  /** The field is a list of texts. */
  readonly array?: boolean;
}

/** Returns the part of a word that a rule searches for: "12" of "@Li(12)", "abc" of "#abc". */
function wordFor({ prefix }: MatchRule, word: string): string {
  if (!prefix) return word;
  if (!word.startsWith(prefix) || word.length <= prefix.length) return "";
  const bracket = word.endsWith(")") ? word.lastIndexOf("(") : -1;
  return bracket < 0 ? word.slice(prefix.length) : word.slice(bracket + 1, -1);
}

function scoreText({ equal = 0, include = 0 }: MatchRule, value: unknown, word: string): number {
  const text = toSearchText(String(value)).trim();
  if (equal && text === word) return equal;
  return include && text.includes(word) ? include : 0;
}

function scoreField(rule: MatchRule, record: object, word: string): number {
  const value: unknown = Reflect.get(record, rule.name);
  const searched = wordFor(rule, word);
  if (value === undefined || value === null || !searched) return 0;
  if (!rule.array || !Array.isArray(value)) return scoreText(rule, value, searched);
  const scores = value.map((element) => scoreText(rule, element, searched)).filter(Boolean);
  const sum = scores.reduce((total, score) => total + score, 0);
  return scores.length < value.length ? sum / 2 : sum;
}

/**
 * Scores a record for search words, which must be results of `toSearchWords`. 0 means no match. The
 * score is halved unless there are as many hits as words.
 */
export function matchScore(
  rules: MatchRule | readonly MatchRule[],
  record: object,
  words: string | readonly string[],
): number {
  const wordList = typeof words === "string" ? [words] : words;
  const ruleList = "name" in rules ? [rules] : rules;
  const scores = wordList
    .filter(Boolean)
    .flatMap((word) => ruleList.map((rule) => scoreField(rule, record, word)))
    .filter(Boolean);
  const sum = scores.reduce((total, score) => total + score, 0);
  return scores.length === wordList.length ? sum : sum / 2;
}
