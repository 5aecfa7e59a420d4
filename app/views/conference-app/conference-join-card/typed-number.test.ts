import { expect, test } from "vitest";
import { readTypedNumber } from "./typed-number";

test.each([
  ["12345678|", "12 345 678|"],
  ["12 345 6789|", "123 456 789|"],
  ["123 456 7890|", "1234 567 890|"],
  ["123-456-789|", "123 456 789|"],
  ["No. 12a|", "12|"],
  ["１２３４|", "1 234|"],
  ["1239| 456 789", "1239| 456 789"],
  ["12| 456 789", "12| 456 789"],
  ["1|3 456 789", "1|3 456 789"],
])("%s is shown as %s", (typed, shown) => {
  const { text, caret } = readTypedNumber(typed.replace("|", ""), typed.indexOf("|"));
  expect(`${text.slice(0, caret)}|${text.slice(caret)}`).toBe(shown);
});
