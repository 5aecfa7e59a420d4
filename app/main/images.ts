import { join } from "node:path";
import { app, type NativeImage, nativeImage } from "electron";
import { mainConfig } from "./config";

/**
 * Loads an image from the application's image folder, or from a path. Returns an empty image when
 * it is missing.
 */
export function loadImage(name: string): NativeImage {
  const folder = mainConfig.media["image.path"] ?? "media/img/";
  const path = name.includes("/") ? name : join(app.getAppPath(), folder, name);
  return nativeImage.createFromPath(path);
}
