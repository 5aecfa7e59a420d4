/**
 * Loads untrusted pictures. Prevents access to files on other computers, and pictures that would
 * block the window: complex SVG, very large ones and those with very many frames.
 */
import { type RefCallback, useCallback } from "react";
import { callAll } from "@/utils/call-all";
import { leadsToOtherMachine } from "@/utils/foreign-address";
import { drawVector, isVector, mayBeVector, readPicture } from "@/utils/vector-picture";
import { hasTooManyFrames, isAnimated, MIN_LENGTH } from "./picture-data";

/** Maximum size in pixels. Larger pictures are decoded synchronously. */
const MAX_POINTS = 64_000_000;
/** In bytes. Even uncompressed pictures of the maximum size aren't longer. */
const MAX_LENGTH = 4 * MAX_POINTS;
/** Maximum size of animated pictures, which are decoded continuously. */
const MAX_MOVING_POINTS = 5_000_000;
/** Larger pictures are decoded asynchronously, so they appear slightly later. */
const MANY_POINTS = 1_000_000;

/** Original addresses of SVG pictures, which are shown as a bitmap. */
const addresses = new WeakMap<Element, string>();

export const getPictureAddress = (image: Element): string =>
  addresses.get(image) ?? image.getAttribute("src") ?? "";

/** Files whose frames were counted. */
const countedFiles = new Set<string>();

/** Whether the frames have to be counted here. For pictures from the web, the host does it. */
function mayHaveManyFrames(address: string): boolean {
  const protocol = URL.canParse(address) ? new URL(address).protocol : "";
  if (protocol === "data:") return address.length > MIN_LENGTH;
  return protocol === "file:" && !countedFiles.has(address);
}

const isLoaded = (image: HTMLImageElement, address: string): boolean =>
  image.getAttribute("src") === address && image.complete && image.naturalWidth > 0;

/** Reading a file takes as long as displaying it, so it's only done for long ones. */
async function isShortFile(address: string): Promise<boolean> {
  const { protocol, pathname } = new URL(address);
  if (protocol !== "file:") return false;
  // On Windows, the path begins with "/C:/".
  const path = decodeURIComponent(pathname).replace(/^\/(?=[a-z]:)/i, "");
  return (await localAPI.fsFileSizePromise(path)) < MIN_LENGTH;
}

async function hasFewFrames(address: string): Promise<boolean> {
  // A file whose size can't be determined is read.
  if (await isShortFile(address).catch(() => false)) return true;
  return !(await hasTooManyFrames(await readPicture(address, MAX_LENGTH)));
}

async function loadChecked(image: HTMLImageElement, address: string, signal: AbortSignal) {
  addresses.set(image, address);
  if (!(await isVector(address))) {
    if (!(await hasFewFrames(address))) throw new Error("It has too many frames.");
    if (address.startsWith("file:")) countedFiles.add(address);
    if (!signal.aborted) image.src = address;
    return;
  }
  const { url, density } = await drawVector(address);
  if (!signal.aborted) image.srcset = `${url} ${density}x`;
}

async function checkMovement(address: string): Promise<void> {
  if (await isAnimated(await readPicture(address, MAX_LENGTH)))
    throw new Error("The animated picture is too large.");
}

/**
 * Loads a picture into an element, which stays invisible until its size is checked. Dispatches
 * "error" if the picture can't be shown.
 *
 * @returns a function that cancels the check
 */
export function showPicture(image: HTMLImageElement, address: string): () => void {
  const stopping = new AbortController();
  const { signal } = stopping;
  const refuse = (reason: unknown): void => {
    if (signal.aborted) return;
    console.warn("The picture can't be displayed.", reason);
    addresses.delete(image);
    image.removeAttribute("src");
    image.dispatchEvent(new Event("error"));
  };
  const reveal = (): void => {
    image.style.removeProperty("visibility");
  };
  const checkSize = (event?: Event): void => {
    const points = image.naturalWidth * image.naturalHeight;
    if (points > MANY_POINTS) image.decoding = "async";
    if (points > MAX_POINTS) {
      event?.stopImmediatePropagation();
      refuse("It is too large.");
    } else if (points > MAX_MOVING_POINTS && !image.srcset) {
      checkMovement(address).then(reveal, refuse);
    } else reveal();
  };
  image.style.visibility = "hidden";
  image.removeAttribute("srcset");
  addresses.delete(image);
  image.addEventListener("load", checkSize, { capture: true, signal });
  image.addEventListener("error", reveal, { capture: true, signal });
  if (leadsToOtherMachine(address)) refuse("It is a file of another machine.");
  else if (mayBeVector(address) || (mayHaveManyFrames(address) && !isLoaded(image, address))) {
    image.removeAttribute("src");
    loadChecked(image, address, signal).catch(refuse);
  } else {
    if (image.getAttribute("src") !== address) image.src = address;
    // The picture is in the browser's memory cache, so it can be shown immediately.
    if (image.complete && image.naturalWidth > 0) checkSize();
  }
  return () => stopping.abort();
}

/** For the `ref` of an image element without `src`. */
export const usePicture = (address: string | undefined): RefCallback<HTMLImageElement> =>
  useCallback((image) => (image && address ? showPicture(image, address) : undefined), [address]);

/** Checks the pictures of inserted HTML. Can be called again after it was cancelled. */
export function showPicturesIn(root: Element): () => void {
  const stops = Array.from(root.querySelectorAll("img"), (image) => {
    const address = getPictureAddress(image);
    return address ? showPicture(image, address) : () => {};
  });
  return () => callAll(stops);
}
