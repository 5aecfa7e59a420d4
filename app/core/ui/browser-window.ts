/** Detects the platform and the theme of a page. */
import { PlatformType } from "@/constants";

export { isDarkPage as isDarkThemeMode } from "@/utils/dark-page";

export type OSType = "mac" | "linux" | "win";

export function getOSType(userAgent: string = navigator.userAgent): OSType {
  if (/mac os|macppc|macintel|mac_powerpc|macintosh/i.test(userAgent)) return "mac";
  return /linux|x11(?!.*cros)/i.test(userAgent) ? "linux" : "win";
}

export const isOSType = (name: string): boolean => getOSType() === name;

/** The desktop shell adds its name to the user agent. */
export const getPlatformType = (userAgent: string = navigator.userAgent): PlatformType =>
  /\belectron\//i.test(userAgent) ? PlatformType.desktop : PlatformType.browser;

/** Adds CSS classes for stylesheets and extensions. */
export const markPlatform = (): void =>
  document.body.classList.add(`platform-${getPlatformType()}`, `os-${getOSType()}`);
