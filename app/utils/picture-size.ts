import type { ScreenDisplay } from "@/constants/channel-data";

/** Size of a display in physical pixels. */
export const pictureSizeOf = ({
  width,
  height,
  scaleFactor,
}: Omit<ScreenDisplay, "id">): { width: number; height: number } => ({
  width: Math.ceil(width * scaleFactor),
  height: Math.ceil(height * scaleFactor),
});
