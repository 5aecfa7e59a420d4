/** Applies the language, theme and zoom of the main window to a child window. */
import { events } from "@/core/events";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";
import { OPENER_CHANGE } from "@/window-bridge";

const isThemeClass = (name: string): boolean =>
  name === "os-dark-mode" || name.startsWith("theme-");

function takeTheme(source: HTMLElement): void {
  const { classList, dataset } = document.body;
  classList.remove(...[...classList].filter(isThemeClass));
  classList.add(...[...source.classList].filter(isThemeClass));
  if (source.dataset.theme === undefined) delete dataset.theme;
  else dataset.theme = source.dataset.theme;
}

function takeLanguage({ name = "zh-cn", data }: { name?: string | undefined; data: object }): void {
  if (name === lang.name) return;
  lang.change(name, { ...zhCN, ...data });
  document.documentElement.lang = name;
  events.emit("lang.change", lang);
}

/** @param theme a fixed theme, or "auto" for that of the main window */
export function followOpener(theme = "auto"): void {
  const update = (): void => {
    const opener: Window | null = window.opener;
    takeLanguage(opener?.$lang ?? { data: {} });
    if (theme === "auto" && opener) takeTheme(opener.document.body);
    document.documentElement.style.zoom = opener?.document.documentElement.style.zoom ?? "";
  };
  if (theme !== "auto") document.body.dataset.theme = theme;
  window.addEventListener(OPENER_CHANGE, update);
  update();
}
