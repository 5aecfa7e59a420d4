import { failToLoadPicture } from "@tests/broken-picture";
import { afterEach, expect, test, vi } from "vitest";
import { inspectUrlMeta } from "./url-meta";

const address = "https://example.com:8443/blog/post?id=1";

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function answer(body: BodyInit | null, type: string, status = 200): void {
  const response = new Response(body, { status, headers: { "Content-Type": type } });
  Object.defineProperty(response, "url", { value: address });
  vi.spyOn(globalThis, "fetch").mockResolvedValue(response);
}

const page = (head: string, body = ""): string =>
  `<!doctype html><html><head>${head}</head><body>${body}</body></html>`;

test("the preview contains the page's metadata, its first long paragraph and its links", async () => {
  answer(
    page(
      `<title>A post</title><meta charset="utf-8"><meta property="og:title" content="Post!">
       <meta name="keywords" content="a, b"><meta property="og:image" content="img/a.png">
       <link rel="icon" href="/i.png" sizes="32x32"><link rel="shortcut icon" href="//cdn/i.ico">
       <link type="application/atom+xml" href="atom"><link type="application/rss+xml" href="rss">`,
      `<p>short</p><p>${"x".repeat(130)}</p><a href="next">n</a><a href="https://[">broken</a><a>none</a>`,
    ),
    "text/html",
  );
  expect(await inspectUrlMeta(address)).toMatchObject({
    isPage: true,
    title: "A post",
    ogTitle: "Post!",
    charset: "utf-8",
    description: "x".repeat(130),
    keywords: ["a", " b"],
    image: "https://example.com:8443/img/a.png",
    links: ["https://example.com:8443/blog/next"],
    feeds: ["https://example.com:8443/blog/rss"],
    favicon: { href: "//cdn/i.ico", sizes: "" },
    favicons: [{}, { href: "https://example.com:8443/i.png", sizes: "32x32" }],
  });
});

test("an inspected page can't run scripts or load anything", async () => {
  const hit = vi.fn();
  Object.assign(globalThis, { hit });
  answer(page("<script>hit()</script>", '<img src="x" onerror="hit()">'), "text/html");
  await inspectUrlMeta(address);
  await failToLoadPicture();
  expect(hit).not.toHaveBeenCalled();
});

test("a page with a Chinese character set is decoded correctly", async () => {
  const bytes = Uint8Array.from([0xc4, 0xe3, 0xba, 0xc3]);
  answer(new Blob(["<title>", bytes, "</title>"]), "text/html; charset=GBK");
  expect((await inspectUrlMeta(address))?.title).toBe("你好");
});

test("the preview of a feed has its title", async () => {
  answer("<rss><channel><title><![CDATA[News & more]]></title></channel></rss>", "text/xml");
  expect((await inspectUrlMeta(address))?.title).toBe("News & more");
});

test("only the beginning of an endless page is read", async () => {
  let sent = 0;
  const cancel = vi.fn();
  const endless = new ReadableStream({
    pull(controller) {
      const text = sent === 0 ? page("<title>Begins</title>") : "x".repeat(100_000);
      sent += text.length;
      controller.enqueue(new TextEncoder().encode(text));
    },
    cancel,
  });
  answer(endless, "text/html");
  expect((await inspectUrlMeta(address))?.title).toBe("Begins");
  expect(sent).toBeLessThan(3 * 1024 * 1024);
  expect(cancel).toHaveBeenCalled();
});

test.each([
  ["tables inside tables", "<table><tr><td>a".repeat(100_000)],
  ["elements in a line that takes its direction from them", `<bdi>${"<i>'".repeat(400_000)}`],
])("a page that takes minutes to parse has a preview: %s", async (_, body) => {
  answer(page(`<script>${"a<b;".repeat(20_000)}</script><title>Begins</title>`, body), "text/html");
  expect((await inspectUrlMeta(address))?.title).toBe("Begins");
});

test("an error response has no preview, and its body isn't downloaded", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const endless = new ReadableStream({
    pull: (controller) => controller.enqueue(new Uint8Array(9)),
  });
  answer(endless, "text/html", 404);
  expect(await inspectUrlMeta(address)).toBeUndefined();
  expect(vi.mocked(fetch).mock.calls[0]?.[1]?.signal?.aborted).toBe(true);
});

test("other content than pages only returns its type, and isn't downloaded", async () => {
  answer("…", "image/png");
  expect(await inspectUrlMeta(address)).toMatchObject({
    isPage: false,
    isImage: true,
    title: address,
    links: [],
  });
  expect(vi.mocked(fetch).mock.calls[0]?.[1]?.signal?.aborted).toBe(true);
});

test("a server without a response and other addresses have no preview", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.useFakeTimers();
  vi.spyOn(globalThis, "fetch").mockImplementation(
    (_, options) =>
      new Promise((_resolve, reject) => {
        options?.signal?.addEventListener("abort", () => reject(options.signal?.reason));
      }),
  );
  const inspection = inspectUrlMeta(address);
  await vi.advanceTimersByTimeAsync(5001);
  expect(await inspection).toBeUndefined();
  expect(await inspectUrlMeta("file:///etc/passwd")).toBeUndefined();
  expect(fetch).toHaveBeenCalledTimes(1);
});
