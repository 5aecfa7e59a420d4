import { atom } from "jotai";
import jotaiStore from "./jotai-store";

/** Whether the window uses a dark theme, for components that can't use a stylesheet for it. */
export const isDarkAtom = atom(false);
export default isDarkAtom;

const isDark = ({ classList, dataset }: HTMLElement): boolean =>
  classList.contains("theme-dark") ||
  classList.contains("os-dark-mode") ||
  (dataset.theme?.includes("dark") ?? false);

const { body } = document;
jotaiStore.set(isDarkAtom, isDark(body));
/** Observes the theme while a component uses the atom. */
isDarkAtom.onMount = (set) => {
  const update = (): void => set(isDark(body));
  const observer = new MutationObserver(update);
  observer.observe(body, { attributes: true });
  update();
  return () => observer.disconnect();
};
