import { expect, test } from "vitest";
import { fitMediaBox, mediaSpacerHeight } from "./media-box";

const LIMITS = { maxWidth: 2000, maxHeight: 360 };

test.each([
  ["small", { width: 300, height: 200 }, [300, 200], "66.66666666666666%"],
  ["too high", { width: 1000, height: 720 }, [500, 360], "72%"],
  ["too wide", { width: 3000, height: 300 }, [2000, 200], "10%"],
  ["too high, then still too wide", { width: 4000, height: 500 }, [2000, 250], "12.5%"],
  ["a narrow strip", { width: 100, height: 1000 }, [36, 360], 360],
  [
    "a thumbnail",
    { width: 400, height: 100, thumbnailWidth: 120, thumbnailHeight: 90 },
    [120, 90],
    "25%",
  ],
  ["half a size", { width: 300, height: 0 }, [undefined, 360], null],
])("the placeholder of media that is %s", (_, size, [width, maxHeight], spacer) => {
  expect(fitMediaBox({ ...LIMITS, ...size })).toEqual({
    ...(width && { width }),
    maxWidth: width ? "100%" : 2000,
    maxHeight,
  });
  expect(mediaSpacerHeight({ ...LIMITS, ...size })).toBe(spacer);
});
