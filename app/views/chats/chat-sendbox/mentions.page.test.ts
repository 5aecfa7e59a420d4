import "@/platform/testing/bridge";
import { afterAll, beforeAll, expect, test } from "vitest";
import { loadEmoji } from "@/components/emoji";
import { describeMention } from "@/components/rich-text-editor/mention-source";
import {
  getChatMessageMentionType,
  getChatMessageSummaryText,
  renderChatMessageContent,
} from "@/core/im/chat-message-helper";
import { createTextChatMessage } from "@/core/im/im-server/message-builders";
import { enter, leave, ME } from "@/core/im/testing/account";
import { membersStore } from "@/core/members/members-store";
import type { User } from "@/core/profile/user";
import { setDebugLogLevel } from "@/utils/debug";
import { restoreMessageContainAt } from "@/utils/string-helper";
import { readDraft } from "./draft";

setDebugLogLevel(0);

let user: User;

beforeAll(async () => {
  await loadEmoji();
  user = await enter();
});
afterAll(leave);

/** Text of a draft in which a colleague was selected from the suggestions. */
const choose = (displayName: string, id = ME): string => {
  const mention = { type: "mention", attrs: describeMention({ id, displayName }) };
  const content = [mention, { type: "text", text: " look" }];
  const [part] = readDraft({ type: "doc", content: [{ type: "paragraph", content }] }).parts;
  return part?.type === "text" ? part.text : "";
};

test.each([
  ["Mia", true],
  ["Tom Becker", true],
  ["Anne-Marie O’Brien", true],
  ["Nguyễn Văn An", true],
  ["さくら", true],
  ["王小明", true],
  ["li.na", true],
  ["Tom [Extern]", false],
  ["tom@example.com", false],
])("a selected %s is mentioned, also when the message is edited again", (name, canBeTyped) => {
  membersStore.store([
    { id: ME, account: user.account, realname: name },
    { id: 3, account: "namesake", realname: name },
    { id: 4, account: "Tom", realname: "Somebody else" },
  ]);
  for (const isMarkdown of [false, true]) {
    const message = createTextChatMessage(choose(name), { gid: "g" }, isMarkdown);
    expect(message.content).toBe(`[@${name}](@#${ME}) look`);
    const html = renderChatMessageContent(message);
    expect(html).toContain(`<a href="@#${ME}" class="at-me">@${name}</a> look`);
    expect(getChatMessageSummaryText(message)).toBe(`@${name} look`);
    expect(getChatMessageMentionType(message.content)).toBe("me");
    const typed = String(restoreMessageContainAt(message.content));
    expect(typed).toBe(`@${name} look`);
    const again = createTextChatMessage(typed, { gid: "g" }, isMarkdown).content;
    if (canBeTyped) expect(again).toBe(message.content);
  }
  const other = createTextChatMessage(choose(name, 3), { gid: "g" }, false);
  expect(getChatMessageMentionType(other.content)).toBe(false);
});
