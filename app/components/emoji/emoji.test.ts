import { plainCodePoints, vectorFiles } from "@root/scripts/emoji-pictures.mjs";
import { afterEach, beforeAll, expect, test } from "vitest";
import config from "@/config";
import emojiToolkit, {
  convertEmojiToString,
  decodeEmojiMessage,
  emojiToImage,
  encodeEmojiMessage,
  loadEmoji,
} from ".";

beforeAll(loadEmoji);

afterEach(() => {
  config.ui["chat.useNativeEmoji"] = false;
});

const picture = (characters: string, shortname: string, file: string) =>
  `<img class="joypixels" alt="${characters}" title="${shortname}" src="media/twemoji/png/${file}.png"/>`;
const smile = picture("😄", ":smile:", "1f604");
const ab = picture("🆎", ":ab:", "1f18e");

test.each([
  ["a shortname and the same emoji", ":smile: 😄", `${smile} ${smile}`],
  [
    "a full IPv6 address",
    "fe80:0000:0000:0000:0202:b3ff:fe1e:83ab :smile:",
    `fe80:0000:0000:0000:0202:b3ff:fe1e:83ab ${smile}`,
  ],
  ["MAC addresses", "MAC:00:ab:cd:ef:01:23 00ab.cdef.0123", "MAC:00:ab:cd:ef:01:23 00ab.cdef.0123"],
  ["a shortened address", "fe80::ab:1", `fe80:${ab}1`],
  ["code", "std::map::iterator", "std::map::iterator"],
  ["emoji between words", "A:ab:B::ab::ab:", `A${ab}B:${ab}${ab}`],
  ["a text like a placeholder", "{{ADDRESS0}} 00:ab:cd:ef:01:23", "{{ADDRESS0}} 00:ab:cd:ef:01:23"],
  ["a name after a time", "12:30:smile:", `12:30${smile}`],
  ["emoji without a gap", ":smile::smile:😄", smile.repeat(3)],
  ["digits and signs", "8 #1 * ©", "8 #1 * ©"],
  ["an emoticon and an unknown name", ":) <3 :nobody:", ":) <3 :nobody:"],
  ["markup", `<a title=":cry:">x</a>${smile}`, `<a title=":cry:">x</a>${smile}`],
  ["an emoji newer than the pictures", ":trombone:", "🪊"],
])("replaced by pictures: %s", (_, text, html) => expect(emojiToImage(text)).toBe(html));

test("every emoji is recognised, also between others", () => {
  const names = Object.keys(emojiToolkit.emojiList).filter(
    (name) => !/^:(?:digit_\w+|(?:asterisk|pound)_symbol):$/.test(name),
  );
  const characters = names.map((name) => emojiToolkit.shortnameToUnicode(name));
  expect(characters.filter((text, index) => emojiToolkit.toShort(text) !== names[index])).toEqual(
    [],
  );
  expect(emojiToolkit.toShort(characters.join("x"))).toBe(names.join("x"));
});

test("long rows of emoji and unclosed markup don't block the window", () => {
  expect(emojiToolkit.toShort("😀".repeat(100_000))).toBe(":grinning:".repeat(100_000));
  for (const piece of ["_", "<a", "<span>", "^TAVO_EMOJI"]) {
    const text = `ADDRESS${piece.repeat(300_000)}`;
    expect(emojiToImage(text)).toBe(text);
    expect(decodeEmojiMessage(text)).toBe(text);
  }
});

test("shows characters if this is configured", () => {
  config.ui["chat.useNativeEmoji"] = true;
  expect(emojiToImage(":smile: 😄")).toBe("😄 😄");
});

test("the list of emoji without a picture is complete", async () => {
  const vectors = await vectorFiles();
  const wrong = Object.entries(emojiToolkit.emojiList).filter(
    ([name, emoji]) =>
      vectors.has(plainCodePoints(emoji?.uc_base ?? "")) !== emojiToImage(name).startsWith("<img"),
  );
  expect(wrong.map(([name]) => name)).toEqual([]);
});

test.each([
  ["no emoji", "if (a < b) return ':cry:';"],
  ["one emoji", "log('😄');"],
  ["a skin tone, a family, a flag", "'👍🏽 👨‍👩‍👧 🇨🇳'"],
  ["a key cap before anything else", "1️⃣ then 😄"],
  ["markup around it", "<span title='😄'>😄</span>"],
  ["a sign without and with its emoji form", "☝ ☝️ ❤ ❤️ ©"],
])("code is the same after sending: %s", (_, code) =>
  expect(decodeEmojiMessage(encodeEmojiMessage(code))).toBe(code),
);

test("the markers of emoji in a code message", () => {
  expect(encodeEmojiMessage("'😄'")).toBe("'^TAVO_EMOJI:smile:$'");
  expect(decodeEmojiMessage("^TAVO_EMOJIabc$ ^TAVO_EMOJI:smile:$")).toBe(
    "^TAVO_EMOJIabc$ ^TAVO_EMOJI:smile:$",
  );
  expect(decodeEmojiMessage("^TAVO_EMOJI:smile:$ ^TAVO_EMOJIabc$")).toBe("😄 abc");
});

test.each([
  [{ shortname: ":pizza:" }, "🍕"],
  [{ id: "pizza" }, "🍕"],
  [{ id: "crying_face" }, "😢"],
  [{ id: "constructor" }, ""],
])("the emoji %o selected in the picker", (item, text) =>
  expect(convertEmojiToString(item)).toBe(text),
);
