import { expect, test } from "vitest";
import { replaceLogin } from "./session-cookie";

const login = { url: "https://a.test:8443", value: "mine" };
const upload = "https://a.test/index.php?m=im&f=authorize&url=uploadChatAvatar";
const own = "file://";

test.each<[string, string, string, string | undefined, string | undefined]>([
  [
    "another account's cookie",
    own,
    "https://a.test/page",
    "a=1; sid=theirs; b=2",
    "a=1; b=2; sid=mine",
  ],
  ["a web page of the company", "https://a.test", "https://a.test/page", "sid=theirs", "sid=mine"],
  ["another server", own, "https://b.test/page", "sid=theirs", undefined],
  ["a request without a login", own, "https://a.test/page", "sid-1=a", undefined],
  ["an upload without cookies", own, upload, undefined, "sid=mine"],
  ["an upload that another website sends", "https://b.test", upload, undefined, undefined],
])("the cookie of %s", (_, origin, url, Cookie, expected) => {
  const request = { method: "POST", url, requestHeaders: { ...(Cookie && { Cookie }) } };
  expect(replaceLogin({ ...request, frame: { origin } }, login)?.Cookie).toBe(expected);
});

test("a picture in a message can't get the cookie by an address like that of an upload", () => {
  const picture = { method: "GET", url: upload, requestHeaders: { Cookie: "" } };
  expect(replaceLogin({ ...picture, frame: { origin: own } }, login)).toBeUndefined();
});
