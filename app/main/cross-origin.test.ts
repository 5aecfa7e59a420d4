import { expect, test } from "vitest";
import { letOwnPagesRead } from "./cross-origin";

test("only the application's own pages can read responses of other servers", () => {
  const responseHeaders = { "access-control-allow-origin": ["https://a.test"], Date: ["today"] };
  const answer = { method: "GET", url: "https://b.test/", responseHeaders };
  expect(letOwnPagesRead({ ...answer, frame: { origin: "https://b.test" } })).toEqual({});
  expect(letOwnPagesRead({ ...answer, frame: null })).toEqual({});
  expect(letOwnPagesRead({ ...answer, frame: { origin: "file://" } }).responseHeaders).toEqual({
    Date: ["today"],
    "Access-Control-Allow-Origin": "*",
    "Access-Control-Expose-Headers": "*",
  });
});

test("requests work even if the server refuses the preflight request", () => {
  const preflight = { frame: { origin: "file://" }, method: "OPTIONS", url: "https://b.test/" };
  expect(letOwnPagesRead(preflight).statusLine).toContain("204");
});

test.each([
  "index.php?m=im&f=authorize&account=mia&url=index.php%3Fm%3Dfile%26f%3DuploadChatAvatar",
  "im-authorize-mia-key-desktop-file_uploadChatAvatar.html.html",
])("uploads of group pictures can include cookies: %s", (address) => {
  const preflight = { frame: { origin: "file://" }, method: "OPTIONS" };
  expect(
    letOwnPagesRead({ ...preflight, url: `https://b.test/${address}` }).responseHeaders,
  ).toMatchObject({
    "Access-Control-Allow-Origin": "file://",
    "Access-Control-Allow-Credentials": "true",
    "Access-Control-Allow-Headers": "X-Requested-With",
  });
});

test("pages of the application never load an SVG picture directly from a server", () => {
  const responseHeaders = { "content-type": ["image/png, image/svg+xml; charset=utf-8"] };
  const answer = { method: "GET", url: "https://b.test/a", responseHeaders };
  const picture = { ...answer, frame: { origin: "file://" }, resourceType: "image" } as const;
  expect(letOwnPagesRead(picture)).toEqual({ cancel: true });
  expect(letOwnPagesRead({ ...picture, resourceType: "xhr" }).cancel).toBeUndefined();
  expect(letOwnPagesRead({ ...picture, frame: { origin: "https://b.test" } })).toEqual({});
});
