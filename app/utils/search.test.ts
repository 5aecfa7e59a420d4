import { describe, expect, test } from "vitest";
import { generateContinuousList, isDiffList, mergeOrderedItem } from "./list-helper";
import pinyin, { loadPinyin } from "./pinyin";
import { type MatchRule, matchScore } from "./search-score";
import { toSearchText, toSearchWords } from "./search-text";
import { isSameSet, unionSets } from "./set-helper";

const MEMBER_RULES: MatchRule[] = ["namePinyin", "account"].map((name) => ({
  name,
  equal: 100,
  include: 50,
}));
const FILE_RULES: MatchRule[] = [
  { name: "cgid", equal: 100, prefix: "#" },
  { name: "senderId", equal: 100, prefix: "@" },
];
const EXTENSION_RULE: MatchRule = { name: "keywords", equal: 50, include: 10, array: true };

test.each<[string, MatchRule | MatchRule[], object, string | string[], number]>([
  [
    "two fields answer one word",
    MEMBER_RULES,
    { namePinyin: "lina ln", account: "Lina1" },
    "li",
    50,
  ],
  ["the field has wide letters", MEMBER_RULES, { account: "Ｌｉｎａ" }, "li", 50],
  ["one field answers", MEMBER_RULES, { namePinyin: "lina ln", account: "x" }, "ln", 50],
  ["one of two words is found", MEMBER_RULES, { account: "li" }, ["li", "na"], 50],
  ["no field answers", MEMBER_RULES, { account: null }, "li", 0],
  ["a word with a sign", FILE_RULES, { cgid: "ABC" }, "#abc", 100],
  ["the sign alone", FILE_RULES, { cgid: "abc" }, "#", 0],
  ["a name with an id", FILE_RULES, { senderId: 12 }, "@li(12)", 100],
  ["one of a list's texts", EXTENSION_RULE, { keywords: ["chat", "tool"] }, "chat", 25],
])("score when %s", (_, rules, record, words, expected) => {
  expect(matchScore(rules, record, words)).toBe(expected);
});

test.each([
  [" Ｄｅｓｉｇｎ\u3000ＱＡ１ ", ["design", "qa1"]],
  ["Tha\u0301ng ﾌﾟﾗﾝ（草案）", ["th\u00e1ng", "プラン(草案)"]],
  ["テ\u3099ータ", ["データ"]],
  [" ", []],
])("the words of a search: %j", (text, words) => expect(toSearchWords(text)).toEqual(words));

test("a message of accents doesn't hold up a search", () => {
  const text = `a${"\u0301\u0323".repeat(250_000)}`;
  expect(toSearchText(text).length).toBe(text.length - 1);
});

describe("pinyin", () => {
  test("Chinese names have no pinyin until the dictionary is loaded", async () => {
    expect(pinyin("张三")).toBe("");
    expect(pinyin("John Smith")).toBe("john smith js");
    await loadPinyin();
  });

  test.each([
    ["张三", "zhangsan zs"],
    ["曾国藩", "zengguofan zgf"],
    ["单元测试组", "danyuanceshizu dycsz"],
    ["吕 Anna", "lv anna l a"],
    ["Đặng Thị Hương", "dang thi huong dth"],
    ["Йорг が", "йорг が йが"],
    ["", ""],
    [5, ""],
  ])("%s is converted to %j", async (text, expected) => {
    await loadPinyin();
    expect(pinyin(text)).toBe(expected);
  });
});

test("values are inserted into ordered lists once", () => {
  expect(mergeOrderedItem([1, 3, 5], [4, 0, 3, 6])).toEqual([0, 1, 3, 4, 5, 6]);
  expect(mergeOrderedItem([], 2)).toEqual([2]);
});

test("continuous lists of numbers", () => {
  expect(generateContinuousList(3, 1)).toEqual([3, 2, 1]);
  expect(generateContinuousList(1.5, 3, true)).toEqual([1, 2, 3]);
  expect(() => generateContinuousList(1, 3)).toThrow(
    "ILLEGAL_ARGUMENTS: from 1 to 3, increment false",
  );
});

test("lists and sets are compared by their elements", () => {
  expect([isDiffList([1, 2], [1, 2]), isDiffList(null, undefined)]).toEqual([false, false]);
  expect([isDiffList([1, 2], [2, 1]), isDiffList([], null)]).toEqual([true, true]);
  expect(isSameSet(unionSets([1], [2], new Set([1])), new Set([2, 1]))).toBe(true);
  expect([isSameSet(new Set([1]), new Set([2])), isSameSet(null, new Set())]).toEqual([
    false,
    false,
  ]);
});
