/** Finds the picture of the overlay's own display among the pictures of all displays. */
import type { ScreenDisplay, ScreenPicture } from "@/constants/channel-data";
import { pictureSizeOf } from "@/utils/picture-size";
import type { Size } from "./selection";

type Note = (...facts: readonly unknown[]) => void;

const isSameSize = (one: Size, other: Size): boolean =>
  one.width === other.width && one.height === other.height;

/** Fallback for systems that don't report which display a picture belongs to. */
export function pickSourceForCurrentScreen(
  sources: readonly ScreenPicture[],
  displays: readonly ScreenDisplay[],
  displayId: string,
  screen: Omit<ScreenDisplay, "id">,
  note: Note = () => undefined,
): ScreenPicture | undefined {
  // If the display is unknown this is -1, and the lookup below gives undefined, so the search goes
  // on by size.
  const place = displays.findIndex(({ id }) => id === displayId);
  note("place of this display", place);
  const atSamePlace = sources[place];
  if (atSamePlace) return atSamePlace;
  const size = pictureSizeOf(screen);
  // Empty pictures are skipped here. One found by its place is returned even if empty, and
  // `chooseSource` then throws.
  const ofSameSize = sources.find((source) => source.png.length > 0 && isSameSize(source, size));
  note("picture of this display's size", size, ofSameSize?.displayId);
  if (ofSameSize) return ofSameSize;
  // Compares the displays' own sizes, not those of pictures. The first match may be another
  // display of equal size, so this comes last.
  const twin = displays.findIndex((display) => isSameSize(display, screen));
  note("first display of this size", twin);
  return sources[twin];
}

/** @throws when there is no picture of this display */
export function chooseSource(
  sources: readonly ScreenPicture[],
  displayId: string,
  pick: () => ScreenPicture | undefined,
): ScreenPicture {
  const [only] = sources;
  if (!only) throw new Error(`No capture source was found for display ${displayId}.`);
  // A single picture is taken without comparing its display. Otherwise a matching id wins, and
  // `pick` runs only if there is none.
  const source =
    sources.length === 1 ? only : (sources.find((one) => one.displayId === displayId) ?? pick());
  if (!source) {
    const list = sources.map((one) => `${one.displayId} (${one.width}x${one.height})`).join();
    throw new Error(`No capture source matches the screen of display ${displayId}: ${list}.`);
  }
  // Checked for every way of choosing, so callers can rely on a picture with content.
  if (source.png.length === 0) throw new Error(`The thumbnail of display ${displayId} is empty.`);
  return source;
}
