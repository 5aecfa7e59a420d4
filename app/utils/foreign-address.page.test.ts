import { expect, test } from "vitest";
import { leadsToOtherMachine } from "./foreign-address";

test.each([
  "file://host/a.png",
  "//host/a.png",
  "\\\\host\\a.png",
  " file:\t//host/a.png",
  "file:////host/a.png",
  "file:///.//host/a.png",
  "file:///x/..//host/a.png",
  "file:///x/%2e%2E//host/a.png",
  "file:///%5C%5chost/a.png",
  "../..//host/a.png",
  "/\\host/a.png",
])("a path on another computer: %s", (address) => expect(leadsToOtherMachine(address)).toBe(true));

test.each([
  "file:///home/li/cache//a.png",
  "file:///C:/Users/li/a.png",
  "media/emoji/1f600.png",
  "https://host//a.png",
  "data:image/png;base64,//8=",
  "blob:null/1234",
  "http://[",
  "",
])("not a path on another computer: %s", (address) =>
  expect(leadsToOtherMachine(address)).toBe(false),
);
