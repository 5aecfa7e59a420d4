import "@/platform/testing/bridge";
import reference from "@root/build-in/api.json";
import { expect, test } from "vitest";
import { Chat } from "@/core/im/chat";
import { ChatMessage } from "@/core/im/chat-message";
import { Member } from "@/core/profile/member";
import { User } from "@/core/profile/user";
import { AppExtension } from "@/exts/app-extension";
import { Extension } from "@/exts/base-extension";
import { createEventProxy } from "@/utils/proxy-helper";

const describedMembers = (type: string): string[] =>
  (reference.types.find(({ name }) => name === type)?.properties ?? []).map(({ name }) => name);

/** @param base described elsewhere in the reference */
const membersOf = (
  { PROXY_PROPERTIES }: { PROXY_PROPERTIES: ReadonlyMap<PropertyKey, unknown> },
  base?: { PROXY_PROPERTIES: ReadonlyMap<PropertyKey, unknown> },
): string[] =>
  [...PROXY_PROPERTIES.keys()].filter((name) => !base?.PROXY_PROPERTIES.has(name)).map(String);

test.each<[string, string[]]>([
  ["Chat", membersOf(Chat)],
  ["Message", membersOf(ChatMessage)],
  ["Member", membersOf(Member)],
  ["User", membersOf(User, Member)],
  ["Extension", membersOf(Extension)],
  ["App", membersOf(AppExtension, Extension)],
  ["Event", Object.keys(createEventProxy(new MouseEvent("click")))],
])("the reference describes what extensions can read of the type %s", (type, members) => {
  expect(describedMembers(type).sort()).toEqual(members.sort());
});
