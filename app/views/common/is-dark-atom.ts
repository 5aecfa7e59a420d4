import { atom } from "jotai";
import jotaiStore from "./jotai-store";

/** Whether the window shows dark surfaces, for what can't be told by a stylesheet. */
export const isDarkAtom = atom(false);
export default isDarkAtom;

const isDark = ({ classList, dataset }: HTMLElement): boolean =>
  classList.contains("theme-dark") ||
  classList.contains("os-dark-mode") ||
  (dataset.theme?.includes("dark") ?? false);

const { body } = document;
jotaiStore.set(isDarkAtom, isDark(body));
/** Follows the theme while a view shows anything that depends on it. */
isDarkAtom.onMount = (set) => {
  const update = (): void => set(isDark(body));
  const observer = new MutationObserver(update);
  observer.observe(body, { attributes: true });
  update();
  return () => observer.disconnect();
};
