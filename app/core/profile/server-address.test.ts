import { describe, expect, test } from "vitest";
import {
  createIdentify,
  isSameServer,
  listServerInfoUrls,
  moveServer,
  parseServerAddress,
  ServerAddress,
  simplifyServerUrl,
} from "./server-address";

test.each([
  ["chat.example.com", "https://chat.example.com:11443/", "https://chat.example.com/", "__11443"],
  [
    "chat.example.com:11443",
    "https://chat.example.com:11443/",
    "https://chat.example.com/",
    "__11443",
  ],
  [
    "https://chat.example.com:443",
    "https://chat.example.com:443/",
    "https://chat.example.com:443/",
    "__443",
  ],
  [
    "http://chat.example.com:80/im",
    "http://chat.example.com:80/im",
    "http://chat.example.com:80/im",
    "__80_im",
  ],
  [
    "http://chat.example.com/chat/",
    "http://chat.example.com:11443/chat/",
    "http://chat.example.com/chat/",
    "__11443_chat_",
  ],
  ["CHAT.example.com:81", "https://chat.example.com:81/", "https://chat.example.com:81/", "__81"],
  [
    "demo@chat.example.com",
    "https://demo@chat.example.com:11443/",
    "https://demo@chat.example.com/",
    "__11443",
  ],
  ["[::1]:8443", "https://[::1]:8443/", "https://[::1]:8443/", "__8443"],
])("%s", (typed, stored, shown, identifyEnd) => {
  expect(new ServerAddress(typed).href).toBe(stored);
  expect(simplifyServerUrl(typed)).toBe(shown);
  expect(simplifyServerUrl(shown)).toBe(shown);
  expect(createIdentify(typed, "mia")).toBe(createIdentify(stored, "mia"));
  expect(createIdentify(typed, "mia")).toMatch(/^mia@[^@]+$/);
  expect(createIdentify(typed, "mia").endsWith(identifyEnd)).toBe(true);
});

test("an invalid address is returned unchanged, with its scheme", () => {
  expect(simplifyServerUrl("a b")).toBe("https://a b");
  expect(parseServerAddress("http://")).toBeUndefined();
});

test.each([
  ["chat.example.com", "https://chat.example.com:11443/", true],
  ["https://chat.example.com/im", "https://chat.example.com/im/", true],
  ["https://chat.example.com", "https://chat.example.com:443", false],
  ["https://chat.example.com", "http://chat.example.com", false],
])("%s and %s", (a, b, same) => expect(isSameServer(a, b)).toBe(same));

describe("addresses to try", () => {
  const list = (typed: string, mayDropEncryption: boolean, isKnown = false) =>
    listServerInfoUrls(new ServerAddress(typed), { isKnown, mayDropEncryption });

  test.each([
    [
      "chat.example.com",
      true,
      [
        "https://chat.example.com:11443/serverInfo",
        "http://chat.example.com:11443/serverInfo",
        "https://chat.example.com/serverInfo",
      ],
    ],
    [
      "chat.example.com",
      false,
      ["https://chat.example.com:11443/serverInfo", "https://chat.example.com/serverInfo"],
    ],
    [
      "http://chat.example.com:81/im",
      false,
      [
        "http://chat.example.com:81/serverInfo",
        "https://chat.example.com:81/im/serverInfo",
        "https://chat.example.com:11443/im/serverInfo",
        "http://chat.example.com:11443/im/serverInfo",
      ],
    ],
  ])("%s, with http allowed: %s", (typed, mayDropEncryption, urls) => {
    expect(list(typed, mayDropEncryption)).toEqual(urls);
    expect(list(typed, mayDropEncryption, true)).toEqual(urls.slice(0, 1));
  });

  test.each([
    ["chat.example.com", "https://chat.example.com/serverInfo", "https://chat.example.com:443/"],
    ["demo@host", "http://host/serverInfo", "http://demo@host:80/"],
    ["host/im", "http://host:11443/im/serverInfo", "http://host:11443/im"],
  ])("%s is redirected to %s", (typed, answered, moved) => {
    expect(moveServer(new ServerAddress(typed), answered)).toBe(moved);
  });
});
