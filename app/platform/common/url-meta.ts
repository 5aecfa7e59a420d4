/** Reads title, description and icons of a web page, for link previews. */
import { CodedError, Codes } from "@/utils/coded-error";
import { parseBeginning } from "@/utils/parse-html";
import { fetchReply } from "./fetch-reply";
import { getTextFromResponse } from "./http";

export interface Favicon {
  readonly href: string;
  readonly sizes: string;
}

export interface UrlMeta {
  readonly isPage: boolean;
  readonly isImage: boolean;
  readonly isVideo: boolean;
  readonly isAudio: boolean;
  readonly title: string;
  readonly ogTitle?: string;
  readonly ogDescription?: string;
  readonly ogType?: string;
  readonly ogUpdatedTime?: string;
  readonly ogLocale?: string;
  readonly links: readonly string[];
  readonly metaDescription?: string;
  readonly secondaryDescription?: string;
  readonly description: string;
  readonly keywords: readonly string[];
  readonly author?: string;
  readonly charset?: string;
  readonly image?: string;
  readonly feeds: readonly string[];
  readonly favicons: readonly Favicon[];
  readonly favicon?: Favicon;
}

/** Time limits in milliseconds for the response's headers and body. */
const HEAD_TIME = 5000;
const BODY_TIME = 15_000;
/** Metadata is at the beginning of a page, so the rest isn't downloaded. */
const MAX_BODY = 2 * 1024 * 1024;
const LONG_PARAGRAPH = 120;

/** Reads a limited part of the body within the time limit. */
async function readBeginning(body: ReadableStream<Uint8Array<ArrayBuffer>>): Promise<Blob> {
  const reader = body.getReader();
  const timer = setTimeout(() => reader.cancel().catch(() => {}), BODY_TIME);
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let room = MAX_BODY;
  try {
    while (room > 0) {
      // After a lost connection, the part received so far is still used.
      const { done, value } = await reader.read().catch(() => ({ done: true, value: undefined }));
      if (done || !value) break;
      parts.push(value.subarray(0, room));
      room -= value.length;
    }
  } finally {
    clearTimeout(timer);
    reader.cancel().catch(() => {});
  }
  return new Blob(parts);
}

export class UrlMetaInspector {
  readonly url: string;
  private readonly controller = new AbortController();

  constructor(url: string) {
    this.url = url;
  }

  /** Returns undefined when the page can't be loaded. The error is logged. */
  async inspect(): Promise<UrlMeta | undefined> {
    const response = await this.request().catch((error) => console.error(error));
    if (!response) return undefined;
    const { headers, body, url } = response;
    const type = headers.get("content-type")?.toLowerCase() ?? "application/octet-stream";
    if (!type.startsWith("text")) {
      this.controller.abort();
      return this.describeMedia(type);
    }
    const beginning = new Response(body && (await readBeginning(body)), { headers });
    return this.describePage(parseDocument(await getTextFromResponse(beginning), type), url);
  }

  /**
   * Aborts when the server is too slow or returns an error, because its response may be endless.
   */
  private async request(): Promise<Response> {
    if (!/^https?:$/.test(new URL(this.url).protocol)) {
      throw new Error("Only web addresses can be inspected.");
    }
    const timer = setTimeout(() => this.controller.abort(new Error("timeout")), HEAD_TIME);
    try {
      const response = await fetchReply(this.url, { signal: this.controller.signal });
      if (response.ok) return response;
      this.controller.abort();
      throw new CodedError(Codes.HTTP_STATUS_ERROR, `Status code is ${response.status}.`);
    } finally {
      clearTimeout(timer);
    }
  }

  private describeMedia(type: string): UrlMeta {
    return {
      isPage: false,
      isImage: type.startsWith("image"),
      isVideo: type.startsWith("video"),
      isAudio: type.startsWith("audio"),
      title: this.url,
      ogTitle: this.url,
      ogDescription: "",
      links: [],
      description: "",
      keywords: [],
      feeds: [],
      favicons: [],
    };
  }

  /** Adds the server to relative image addresses. */
  private makeAbsolute(address: string): string {
    if (/^(?:https?:)?\/\//i.test(address)) return address;
    const { protocol, host } = new URL(this.url);
    return `${protocol}//${host}${address.startsWith("/") ? "" : "/"}${address}`;
  }

  private describePage(page: Document, answeredBy: string): UrlMeta {
    const attribute = (selector: string, name: string): string | undefined =>
      page.querySelector(selector)?.getAttribute(name) ?? undefined;
    const property = (name: string) => attribute(`meta[property="${name}"]`, "content");
    const named = (name: string) => attribute(`meta[name="${name}" i]`, "content");
    const targets = (selector: string): string[] =>
      [...page.querySelectorAll(selector)].flatMap((element) => {
        const target = element.getAttribute("href") ?? "";
        return URL.canParse(target, answeredBy) ? [new URL(target, answeredBy).href] : [];
      });
    const favicons = ["shortcut icon", "icon", "apple-touch-icon"].flatMap((rel) =>
      [...page.querySelectorAll(`link[rel="${rel}"][href]`)].map((icon) => ({
        href: this.makeAbsolute(icon.getAttribute("href") ?? ""),
        sizes: icon.getAttribute("sizes") ?? "",
      })),
    );
    const rssFeeds = targets('link[type="application/rss+xml"][href]');
    const metaDescription = named("description");
    const secondaryDescription = [...page.querySelectorAll("p")]
      .map(({ textContent }) => textContent.trim())
      .find(({ length }) => length >= LONG_PARAGRAPH);
    const ogDescription = property("og:description");
    const image = property("og:image");
    return {
      isPage: true,
      isImage: false,
      isVideo: false,
      isAudio: false,
      title: page.title,
      ogTitle: property("og:title"),
      ogDescription,
      ogType: property("og:type"),
      ogUpdatedTime: property("og:updated_time"),
      ogLocale: property("og:locale"),
      links: targets("a[href]"),
      metaDescription,
      secondaryDescription,
      description: metaDescription || secondaryDescription || ogDescription || "",
      keywords: (named("keywords") || undefined)?.split(",") ?? [],
      author: named("author"),
      charset: attribute("meta[charset]", "charset"),
      image: image && this.makeAbsolute(image),
      feeds: rssFeeds.length > 0 ? rssFeeds : targets('link[type="application/atom+xml"][href]'),
      favicons,
      favicon: favicons[0],
    };
  }
}

function parseDocument(text: string, contentType: string): Document {
  if (/^text\/(?:ht|x)ml\s*(?:;|$)/.test(contentType)) return parseBeginning(text);
  throw new TypeError(`"${contentType}" is not a document type.`);
}

export const inspectUrlMeta = (url: string): Promise<UrlMeta | undefined> =>
  new UrlMetaInspector(url).inspect();
