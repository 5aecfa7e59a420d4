import { createContext, useContext, useSyncExternalStore } from "react";
import { events } from "@/core/events";
import { type Lang, lang, onLangChange } from ".";

export interface LangContextValue {
  readonly lang: Lang;
  /**
   * The language in use. `lang` stays the same object when it switches: a new name is what makes
   * components draw again.
   */
  readonly langName: string | undefined;
}

/** The window's root view provides it, anew after every switch. */
export const LangContext = createContext<LangContextValue>({ lang, langName: lang.name });

export function useLang(): readonly [lang: Lang, langName: string | undefined] {
  const context = useContext(LangContext);
  return [context.lang, context.langName];
}

function subscribe(listener: () => void): () => void {
  const id = onLangChange(listener);
  return () => events.off(id);
}

/** For views outside of the context, such as dialogs: draws them again after a switch. */
export const useLangName = (): string | undefined =>
  useSyncExternalStore(subscribe, () => lang.name);
