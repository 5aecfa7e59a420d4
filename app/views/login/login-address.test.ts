import { expect, test } from "vitest";
import { leadsTo, normalizeAddress } from "./login-address";

test.each([
  [" 10.1.2.3/ ", "10.1.2.3"],
  ["10.1.2.3:81", "10.1.2.3:81"],
  ["10.1.2.3/chat/", "10.1.2.3/chat"],
  ["10.1.2.3:81/a/b", "10.1.2.3"],
  ["https://10.1.2.3:81/chat", "https://10.1.2.3:81/chat"],
  ["https://10.1.2.3:81/a/b?c", "https://10.1.2.3"],
  ["HTTPS://Chat.Example", "https://Chat.Example"],
  ["Http://chat.example:81/", "http://chat.example:81"],
  ["http：／／chat.example：81／", "http://chat.example:81"],
])("%j is read as the server %j", (typed, server) => expect(normalizeAddress(typed)).toBe(server));

test.each(["https://", "ftp://chat.example", "chat example", ""])(
  "%j is an invalid address",
  (typed) =>
    expect(() => normalizeAddress(typed)).toThrow(expect.objectContaining({ code: "INVALID_URL" })),
);

test.each([
  ["CHAT.example ", "https://chat.example:11443/", true],
  ["https://chat.example:11443/", "https://chat.example", true],
  ["chat.example:81", "https://chat.example", false],
  ["https://", "https://chat.example", false],
])("whether %j leads to %j: %s", (typed, server, does) =>
  expect(leadsTo(typed, server)).toBe(does),
);
