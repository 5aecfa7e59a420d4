import { atom } from "jotai";
import { isDarkPage } from "@/utils/dark-page";
import jotaiStore from "./jotai-store";

/** Whether the window uses a dark theme, for components that can't use a stylesheet for it. */
export const isDarkAtom = atom(false);
export default isDarkAtom;

jotaiStore.set(isDarkAtom, isDarkPage());
/** Observes the theme while a component uses the atom. */
isDarkAtom.onMount = (set) => {
  const update = (): void => set(isDarkPage());
  const observer = new MutationObserver(update);
  observer.observe(document.body, { attributes: true });
  update();
  return () => observer.disconnect();
};
