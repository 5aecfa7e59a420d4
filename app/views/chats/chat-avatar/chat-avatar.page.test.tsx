/*
 * Checks how a chat's avatar is drawn from its fields alone, without a stored chat. Each case
 * renders `ChatAvatarCommon` onto the stage and reduces the result to a short string of color
 * class and text. The cases include malformed custom data and the limits of the unread badge.
 */
import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { beforeEach, expect, test, vi } from "vitest";
import { initLang } from "@/core/lang";
import { ChatAvatarCommon, type ChatLook } from ".";

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
});

const group = { isGroup: true } as const;
/**
 * Accepts data of any shape, so that a case can pass an invalid avatar.
 */
const avatar = (type: string, data: object) => ({ avatar: { type, data } });

// A custom color replaces the color class, which is why that case expects the label alone. An
// invalid text falls back to the label and keeps the class.
test.each<[string, ChatLook, string]>([
  ["a private group", group, "blue 群"],
  ["a public group", { ...group, public: true }, "green 群"],
  ["notifications", { isRobot: true, isNotification: true }, "red Tavo"],
  ["another robot", { isRobot: true }, "accent"],
  ["a custom text", { ...group, ...avatar("text", { customText: "甲" }) }, "blue 甲"],
  ["a custom colour", { ...group, ...avatar("text", { bgColor: "#123456" }) }, "群"],
  ["an invalid custom text", { ...group, ...avatar("text", { customText: { a: 1 } }) }, "blue 群"],
  ["a preview", avatar("text", { customText: "乙" }), "乙"],
])("the avatar of a chat: %s", (_, chat, expected) => {
  draw(<ChatAvatarCommon chat={chat} />);
  const colour = stage.querySelector(".avatar")?.className.match(/\b(?:blue|green|red|accent)\b/);
  expect(`${colour ?? ""} ${stage.textContent}`.trim()).toBe(expected);
});

// No badge is drawn for 0, and 99 is the last number shown exactly.
test.each([
  [0, {}, ""],
  [99, {}, "red 99"],
  [100, {}, "red 99+"],
  [100, { isMuteOrHidden: true }, "blue 99+"],
])("%s unread messages, %o", (unreadMessagesCount, about, expected) => {
  draw(<ChatAvatarCommon chat={{ ...group, ...about, unreadMessagesCount }} />);
  // The badge's classes are "label label-xs badge -rounded-full" followed by the color, so index 4
  // is the color.
  const badge = stage.querySelector(".badge");
  expect(badge ? `${badge.classList.item(4)} ${badge.textContent}` : "").toBe(expected);
});

test("a group's avatar is never loaded from another computer's shared folder", () => {
  draw(<ChatAvatarCommon chat={avatar("image", { imgUrl: "file://evil.example/share/a.png" })} />);
  // Searches the entire markup, so the address may not remain in any attribute either.
  expect(stage.innerHTML).not.toContain("evil.example");
  expect(stage.querySelector(".icon")).not.toBeNull();
});
