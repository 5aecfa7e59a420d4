import type { ScreenDisplay } from "@/constants/channel-data";

/** How large a display's picture is when no pixel of it is lost. */
export const pictureSizeOf = ({
  width,
  height,
  scaleFactor,
}: Omit<ScreenDisplay, "id">): { width: number; height: number } => ({
  width: Math.ceil(width * scaleFactor),
  height: Math.ceil(height * scaleFactor),
});
