/**
 * Whether the page is dark, by its theme or like the desktop. The same rule chooses the colours in
 * the stylesheet.
 */
export function isDarkPage({ classList, dataset }: HTMLElement = document.body): boolean {
  if (classList.contains("theme-light")) return false;
  const isDark = classList.contains("theme-dark") || classList.contains("os-dark-mode");
  return isDark || (dataset.theme?.includes("dark") ?? false);
}
