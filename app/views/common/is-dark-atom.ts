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
const update = (): void => jotaiStore.set(isDarkAtom, isDark(body));
update();
new MutationObserver(update).observe(body, { attributes: true });
