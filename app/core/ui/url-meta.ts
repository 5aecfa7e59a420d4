/** Cards that messages show for web addresses. */
import config from "@/config";
import { inspectUrlMeta, type UrlMeta } from "@/platform/common/url-meta";
import { getExtensionRuntime, type UrlInspector } from "@/utils/extension-runtime";
import { isPromise } from "@/utils/promise";
import { limitStringLength } from "@/utils/string-helper";

export interface UrlCard {
  /** The requested address. */
  readonly url: string;
  readonly title?: string;
  readonly subtitle?: string;
  readonly image?: string | null;
  /** An address or the name of an icon. */
  readonly icon?: string | null;
  readonly contentUrl?: string;
  readonly contentType?: "image" | "video" | "audio";
  readonly clickable?: "title";
  /** The extension that created the card, or its name. */
  readonly provider?: UrlInspector["provider"] | undefined;
  readonly [member: string]: unknown;
}

type MaybeCard = UrlCard | undefined;

const CACHE_SIZE = 20;
const LONG_DESCRIPTION = 200;
const SHORTENED_DESCRIPTION = 150;

/** Sorted by age, oldest first. */
const cards = new Map<string, MaybeCard>();
/** Running requests, shared by all messages that contain the same address. */
const running = new Map<string, Promise<MaybeCard>>();

function remember(url: string, card: MaybeCard): void {
  const surplus = cards.size - CACHE_SIZE;
  for (const oldest of [...cards.keys()].slice(0, Math.max(0, surplus))) cards.delete(oldest);
  cards.delete(url);
  cards.set(url, card);
}

const withScheme = (address: string | undefined): string | null =>
  address?.startsWith("//") ? `https:${address}` : (address ?? null);

const shorten = (text: string): string =>
  text.length > LONG_DESCRIPTION ? limitStringLength(text, SHORTENED_DESCRIPTION, "...") : text;

function describeContent(url: string, meta: UrlMeta): Partial<UrlCard> {
  if (meta.isImage) {
    return { contentUrl: url, contentType: "image", icon: "mdi-image text-green icon-2x" };
  }
  if (meta.isVideo || meta.isAudio) {
    return {
      contentUrl: url,
      contentType: meta.isVideo ? "video" : "audio",
      clickable: "title",
      icon: meta.isVideo ? "mdi-video text-red icon-2x" : "mdi-music text-yellow icon-2x",
    };
  }
  return meta.title || meta.description ? {} : { title: url };
}

export function createCard(url: string, meta: UrlMeta): UrlCard {
  return {
    url,
    title: meta.title,
    subtitle: shorten(meta.description),
    image: withScheme(meta.image),
    icon: withScheme(meta.favicon?.href),
    ...describeContent(url, meta),
  };
}

const isCard = (value: unknown): value is UrlCard => typeof value === "object" && value !== null;

/**
 * Returns the card that the extension creates, or undefined if it creates none. Final results
 * aren't cached.
 */
async function inspectByExtension(
  inspector: UrlInspector,
  url: string,
  meta: UrlMeta,
  card: UrlCard,
): Promise<{ card: MaybeCard; isFinal: boolean }> {
  const { provider } = inspector;
  try {
    const answer = inspector.inspect?.(url, meta, card);
    const made = await answer;
    if (isCard(made)) return { card: { ...made, provider }, isFinal: true };
    return { card: undefined, isFinal: isPromise(answer) };
  } catch (error) {
    console.error("Inspect url error", error, { url, meta, card });
    return { card: { ...card, provider }, isFinal: true };
  }
}

async function fetchCard(url: string): Promise<MaybeCard> {
  const inspector = getExtensionRuntime()?.getUrlInspector?.(url);
  const target = (await inspector?.getUrl?.(url)) || url;
  if (inspector?.noMeta && inspector.inspect) {
    const made = await inspector.inspect(target, url);
    return isCard(made) ? made : undefined;
  }
  const meta = await inspectUrlMeta(target);
  if (!meta) throw new Error(`No preview is available for ${url}.`);
  const card = createCard(url, meta);
  if (!inspector?.inspect) {
    remember(url, card);
    return card;
  }
  const inspected = await inspectByExtension(inspector, url, meta, card);
  if (!inspected.isFinal) remember(url, inspected.card);
  return inspected.card;
}

/** Rejects if the page can't be loaded. */
export async function getUrlMeta(url: string, skipCache = false): Promise<MaybeCard> {
  if (!config.ui["chat.urlInspector"]) return { url, title: url };
  if (!skipCache && cards.has(url)) return cards.get(url);
  const fetching = running.get(url) ?? fetchCard(url).finally(() => running.delete(url));
  running.set(url, fetching);
  return fetching;
}

export default getUrlMeta;
