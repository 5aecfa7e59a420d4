import { beforeAll, expect, test } from "vitest";
import { loadEmoji } from "@/components/emoji";
import table, { initEmojiListForPicker } from "./emoji-data";

beforeAll(loadEmoji);

test("the table is filled once, in the order of Unicode, with skin tones after their emoji", () => {
  expect(table).toEqual({});
  initEmojiListForPicker();
  const { smile } = table;
  expect(smile).toMatchObject({ shortname: ":smile:", emoji_order: "6", category: "people" });
  expect(table.wave?.emoji_order).toBe("577");
  expect(table.wave_tone5?.emoji_order).toBe("582");
  expect(table.regional_indicator_a?.emoji_order).toBe("1820");
  expect(table.flag_cn?.unicode).toBe("1f1e8-1f1f3");
  expect(table.heart).toMatchObject({ emoji_order: "645", unicode_alt: "2764-fe0f" });
  expect(Object.keys(table)).toHaveLength(1820);
  initEmojiListForPicker();
  expect(table.smile).toBe(smile);
});
