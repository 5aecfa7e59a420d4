export interface MatchRule {
  /** The field of the record to look into. */
  readonly name: string;
  /** Score of a field that equals the word. */
  readonly equal?: number;
  /** Score of a field that contains the word. */
  readonly include?: number;
  /** The rule is for words that begin with this sign, and looks for what follows it. */
  readonly prefix?: string;
  /** The field is a list of texts. */
  readonly array?: boolean;
}

/** The word that a rule looks for: of "@Li(12)" the "12", of "#abc" the "abc". */
function wordFor({ prefix }: MatchRule, word: string): string {
  if (!prefix) return word;
  if (!word.startsWith(prefix) || word.length <= prefix.length) return "";
  const bracket = word.endsWith(")") ? word.lastIndexOf("(") : -1;
  return bracket < 0 ? word.slice(prefix.length) : word.slice(bracket + 1, -1);
}

function scoreText({ equal = 0, include = 0 }: MatchRule, value: unknown, word: string): number {
  const text = String(value).trim().toLowerCase();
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
 * How well a record answers the search words, which are trimmed and in lower case; 0 is no match.
 * The sum counts by half unless there is one hit for each word.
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
