import "@/platform/testing/bridge";
import { beforeAll, expect, test } from "vitest";
import { loadEmoji } from "@/components/emoji";
import config from "@/config";
import { ChatMessage } from "@/core/im/chat-message";
import {
  createTextOrUrlMessage,
  normalizeMarkdownMentions,
} from "@/core/im/im-server/message-builders";
import { lang, loadLanguage } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { createUser, setCurrentUser } from "@/core/profile";
import * as texts from ".";

beforeAll(loadEmoji);

await loadLanguage("zh-cn", false);
setCurrentUser(createUser({ server: "https://a.b", account: "mia" })).id = 1;
membersStore.store({ id: 12, account: "ann", realname: "Ann" }, { putToDatabase: false });

test.each([
  ["@Ann, look", "[@Ann](@#12), look"],
  ["[@Ann](@#12)", "[@Ann](@#12)"],
  ["@Nobody", "@Nobody"],
  ["Thanks @Ann. (@Ann)", "Thanks [@Ann](@#12). (@Ann)"],
  ["＠Annさん", "[@Ann](@#12)さん"],
  ["[@Ann Lee](@#5) @Annabel", "[@Ann Lee](@#5) @Annabel"],
  ["mail a@ann-lee.de", "mail a@ann-lee.de"],
  ["see https://video.tv/@Ann/7, @Ann", "see https://video.tv/@Ann/7, [@Ann](@#12)"],
])("typed mentions: %s", (typed, expected) => {
  expect(texts.normalizeMentionsInMessage(typed)).toBe(expected);
});

test("mentions in code aren't converted", () => {
  const link = "[@Ann](@#12)";
  expect(normalizeMarkdownMentions("@Ann\n```\n@Ann\n```\n@Ann")).toBe(
    `${link}\n\`\`\`\n@Ann\n\`\`\`\n${link}`,
  );
  expect(normalizeMarkdownMentions("@Ann ``` @Ann")).toBe(`${link} \`\`\` @Ann`);
  expect(normalizeMarkdownMentions("@Ann `@Ann` `@Ann")).toBe(`${link} \`@Ann\` \`${link}`);
});

test("an address is sent as a card, but not with Chinese words behind it", () => {
  const kindOf = (text: string) => createTextOrUrlMessage(text, { gid: "g" }, false).contentType;
  expect(["https://a.b/c?d=1&e=中", "https://a.b/c看下"].map(kindOf)).toEqual(["object", "plain"]);
});

const render = (contentType: string, content: string): string =>
  texts.renderChatMessageContent(new ChatMessage({ cgid: "g", contentType, content })).trim();

test.each([
  ["plain", "a<b [@Ann](@#12)", 'a&lt;b <a href="@#12">@Ann</a>'],
  ["plain", "[@mia](@#1)", '<a href="@#1" class="at-me">@mia</a>'],
  [
    "plain",
    "Join [A \\[1\\]](krt://confirmJoinPublicChat/g-1) [b](krt://x/1)",
    'Join <a href="krt://confirmJoinPublicChat/g-1">A [1]</a> [b](krt://x/1)',
  ],
  ["text", "**[@mia](@#1)**", '<p><strong><a href="@#1" class="at-me">@mia</a></strong></p>'],
  ["text", "`@all`", "<p><code>@all</code></p>"],
  ["text", '<i title="@all">x</i>', '<p><i title="@all">x</i></p>'],
  ["text", "<p>1 < 2 [@Ann](@#12)</p>", '<p>1 < 2 <a href="@#12">@Ann</a></p>'],
  ["plain", "@allison, a@all-in.one", "@allison, a@all-in.one"],
  ["plain", "＠all.Hi", '<span class="at-all">@所有人</span>.Hi'],
])("as HTML, %s: %s", (contentType, content, expected) => {
  expect(render(contentType, content)).toBe(expected);
});

test("mentions are plain text if profiles are disabled", () => {
  config.ui["chat.denyShowMemberProfile"] = true;
  expect([render("plain", "[@Ann](@#12)"), render("text", "[@Ann](@#12)")]).toEqual([
    "@Ann",
    "<p>@Ann</p>",
  ]);
  config.ui["chat.denyShowMemberProfile"] = false;
});

test.each<[object, string]>([
  [{ contentType: "text", content: "# A <b>title</b>\n\n1 &lt; 2 :smile:" }, "A title 1 < 2 😄"],
  [
    { contentType: "text", content: "`user:id:*` `:smile:`\n```\nuser:id:5\n```" },
    "user:id:* 😄 user:id:5",
  ],
  [{ contentType: "text", content: "15. March or\n18. March" }, "15. March or 18. March"],
  [
    { contentType: "plain", content: "<img src=x onerror=alert(1)>" },
    "<img src=x onerror=alert(1)>",
  ],
  [{ contentType: "object", content: '{"type":"url","url":"https://a.b"}' }, "[链接] https://a.b"],
  [{ contentType: "file", content: '{"name":"plan.pdf"}' }, "plan.pdf"],
  [{ contentType: "file", content: "not JSON {" }, ""],
  [{ contentType: "code", content: "null" }, "[代码]"],
  [{ id: 5, deleted: true, content: "secret" }, "[已撤回]"],
  [{ type: "notification", title: "x" }, ""],
  [{ contentType: "poll", content: "Lunch?" }, "Lunch?"],
])("the summary of %o", (fields, expected) => {
  expect(texts.getChatMessageSummaryText(new ChatMessage({ cgid: "g", ...fields }))).toBe(expected);
});

/** Each would take minutes if parts of it were scanned repeatedly. */
test.each([
  ["open brackets", `[${"\\[".repeat(500_000)}`],
  ["addresses", "http://".repeat(150_000)],
  ["open tags", "<b>".repeat(300_000)],
])("a message of a million characters can be sent and displayed: %s", (_, content) => {
  expect(texts.normalizeMentionsInMessage(content)).toBe(content);
  expect(render("plain", content)).not.toBe("");
  const message = new ChatMessage({ cgid: "g", contentType: "text", content: `a ${content}` });
  expect(texts.getChatMessageSummaryText(message)).toMatch(/^a/);
});

/** A chat full of them would take a minute to open. */
test("a text that would become tens of thousands of elements is shown as written", () => {
  expect(render("text", "```\n1\n".repeat(200))).toContain("<pre");
  expect(render("text", "```\n1\n".repeat(4000))).toMatch(
    /^<span class="app-message-lines"[^<]*```\n1\n/,
  );
});

test("summaries change with the language", async () => {
  const picture = new ChatMessage({ cgid: "g", contentType: "image", content: "{}" });
  expect(texts.getChatMessageSummaryText(picture)).toBe("[图片]");
  lang.change("en", { "chat.message.type.image": "Picture" });
  expect(texts.getChatMessageSummaryText(picture)).toBe("[Picture]");
  await loadLanguage("zh-cn", false);
});

test("everybody can be mentioned with the word of any language", async () => {
  const languages = import.meta.glob<Record<string, string>>("/lang/*.json", { import: "default" });
  for (const load of Object.values(languages)) {
    const word = (await load())["chat.message.atAll"];
    expect([word, texts.getChatMessageMentionType(`@${word}`)]).toEqual([word, "all"]);
  }
});

test.each([
  ["hi @MIA", "me"],
  ["[@x](@#1)", "me"],
  ["[@x](@#12)", false],
  ["＠all lunch", "all"],
  ["@allison lunch", false],
  ["[@Mia Wong](@#12)", false],
  ["mail a@mia.de", false],
])("who is mentioned by %s", (text, expected) => {
  expect(texts.getChatMessageMentionType(text)).toBe(expected);
});
