import { afterEach, beforeEach, expect, test, vi } from "vitest";
import config from "@/config";
import { connectExtensionRuntime, type UrlInspector } from "@/utils/extension-runtime";
import { getUrlMeta } from "./url-meta";

const pages = vi.fn();
let inspector: UrlInspector | null = null;

connectExtensionRuntime({
  registerExtensionAPI: () => {},
  checkExtensionAPIPermission: () => true,
  exts: { getExt: () => null },
  getUrlInspector: () => inspector,
});

beforeEach(() => {
  inspector = null;
  pages.mockReset();
  pages.mockImplementation(async (url: string) => ({ title: `About ${url}` }));
  vi.stubGlobal("fetch", async (input: Request | string) => {
    const url = typeof input === "string" ? input : input.url;
    const { title, description = "" } = await pages(url);
    const head = `<title>${title}</title><meta name="description" content="${description}">`;
    return new Response(head, { headers: { "content-type": "text/html" } });
  });
});

afterEach(() => {
  vi.unstubAllGlobals();
  config.ui["chat.urlInspector"] = true;
});

let count = 0;
const newAddress = () => `https://wiki.example/${++count}`;

test("simultaneous requests share one download, and later ones use the cache", async () => {
  const url = newAddress();
  const cards = await Promise.all([getUrlMeta(url), getUrlMeta(url), getUrlMeta(url, true)]);
  expect(new Set(cards).size).toBe(1);
  expect(cards[0]).toMatchObject({ url, title: `About ${url}` });
  await getUrlMeta(url);
  expect(pages).toHaveBeenCalledTimes(1);
  await getUrlMeta(url, true);
  expect(pages).toHaveBeenCalledTimes(2);
});

test("the most recently used previews are cached, and the oldest are removed", async () => {
  const urls = Array.from({ length: 22 }, newAddress);
  for (const url of urls) await getUrlMeta(url);
  await getUrlMeta(urls[21] ?? "");
  expect(pages).toHaveBeenCalledTimes(22);
  await getUrlMeta(urls[0] ?? "");
  expect(pages).toHaveBeenCalledTimes(23);
});

test("an unreachable page doesn't affect later previews", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const url = newAddress();
  pages.mockRejectedValueOnce(new TypeError("offline"));
  await expect(getUrlMeta(url)).rejects.toThrow();
  await expect(getUrlMeta(url)).resolves.toMatchObject({ url });
});

test.each([
  [200, 200],
  [201, 153],
])("a description of %i characters needs %i", async (length, shown) => {
  pages.mockResolvedValue({ title: "", description: "x".repeat(length) });
  expect((await getUrlMeta(newAddress()))?.subtitle).toHaveLength(shown);
});

test("extensions can create previews, and errors in them have no effect", async () => {
  const url = newAddress();
  inspector = { provider: "wiki", inspect: () => ({ url, title: "Mine" }) };
  expect(await getUrlMeta(url)).toEqual({ url, title: "Mine", provider: "wiki" });
  vi.spyOn(console, "error").mockImplementation(() => {});
  inspector = {
    provider: "wiki",
    inspect() {
      throw new Error("broken");
    },
  };
  expect(await getUrlMeta(url)).toMatchObject({ title: `About ${url}`, provider: "wiki" });
  pages.mockClear();
  inspector = { noMeta: true, inspect: () => ({ url, title: "Known" }) };
  expect(await getUrlMeta(url)).toMatchObject({ title: "Known" });
  config.ui["chat.urlInspector"] = false;
  expect(await getUrlMeta(url)).toEqual({ url, title: url });
  expect(pages).not.toHaveBeenCalled();
});
