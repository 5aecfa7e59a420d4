import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { ChatMessage } from ".";

vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {}, removeItem: () => {} });

const ME = 1;

test.each([
  [" $$version ", "version"],
  ["$$dataPath", "dataPath"],
  ["constructor", undefined],
  ["toString", undefined],
])('"%s" asks this client for its %s', (content, action) => {
  expect(new ChatMessage({ cgid: "g", content }).getCommand()?.action).toBe(action);
});

test.each<[string, object, string]>([
  ["text", { contentType: "plain", content: "half right" }, "half right"],
  [
    "web address",
    { contentType: "object", content: '{"type":"url","url":"https://a.b"}' },
    "https://a.b",
  ],
])("a recalled %s can be edited again", (_, fields, text) => {
  const about = { id: 5, index: 5, gid: "m", cgid: "g", user: ME, ...fields };
  const recalled = new ChatMessage({ ...about, content: "", deleted: true });
  recalled.takeOver(new ChatMessage(about), ME);
  expect(recalled.canReedit(ME)).toBe(true);
  expect(recalled.doReedit()).toBe(text);
  expect(recalled.canReedit(ME)).toBe(false);
});

test.each<[string, object, boolean]>([
  ["nothing", {}, true],
  ["an empty list of members", { reminders: "" }, true],
  ["an empty list of members in its data", { data: { reminders: "" } }, true],
  ["others", { data: { reminders: ["3", "x", 0] } }, false],
  ["others, in a single string", { reminders: "2,3" }, false],
])("a message that mentions %s concerns the user: %s", (_, fields, expected) => {
  const message = new ChatMessage({ cgid: "g", ...fields });
  expect(message.isReminder(ME)).toBe(expected);
});

test.each(["file", "image", "code"])("a %s has no endless name", (contentType) => {
  const content = JSON.stringify({ name: "\u00ad".repeat(100_000) });
  const { fileContent, imageContent, codeContent } = new ChatMessage({ contentType, content });
  expect((fileContent ?? imageContent ?? codeContent)?.name).toHaveLength(1000);
});

test.each<[string, (message: ChatMessage) => unknown]>([
  ["emotion", ({ emotionContent }) => emotionContent?.content],
  ["object", ({ objectContentType }) => objectContentType],
  ["code", ({ codeContent }) => codeContent?.code],
])("an object in place of a text doesn't break a message of the type %s", (contentType, read) => {
  const content = '{ "content": A, "type": A, "code": A }'.replaceAll("A", '{ "toString": 1 }');
  expect(read(new ChatMessage({ contentType, content }))).toBe("[object Object]");
});

test("objects in place of numbers don't break a message", () => {
  const object = JSON.parse('{ "toString": 1, "valueOf": 1 }');
  const data = { replyTo: object, expiration: object, reminders: [object, "2"] };
  const { replyTo, bulletin, reminders } = new ChatMessage({ type: "bulletin", data });
  expect([replyTo, bulletin?.expiration, reminders]).toEqual([undefined, 0, new Set([2])]);
});

test.each(["file", "image"])("a %s with an invalid id is still listed", (contentType) => {
  const content = '{ "id": 7, "gid": { "toString": 1 } }';
  expect(new ChatMessage({ contentType, content }).asFile.gid).toBe("file-7");
});

test.each(["file", "image", "code"])("a %s with an invalid name has no name", (contentType) => {
  const content = JSON.stringify({ name: { a: 1 }, code: "x", content: {} });
  const { fileContent, imageContent, codeContent } = new ChatMessage({ contentType, content });
  const described = fileContent ?? imageContent ?? codeContent;
  expect(described).not.toHaveProperty("name");
});
