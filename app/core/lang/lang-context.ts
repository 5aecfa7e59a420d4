import { createContext, useContext, useSyncExternalStore } from "react";
import { events } from "@/core/events";
import { type Lang, lang, onLangChange } from ".";

export interface LangContextValue {
  readonly lang: Lang;
  /**
   * Name of the current language. It changes with the language, while `lang` stays the same object,
   * so components rerender.
   */
  readonly langName: string | undefined;
}

/** Provided by the window's root view. Dialogs are outside it and use the default. */
export const LangContext = createContext<LangContextValue>({
  lang,
  get langName() {
    return lang.name;
  },
});

export function useLang(): readonly [lang: Lang, langName: string | undefined] {
  const context = useContext(LangContext);
  return [context.lang, context.langName];
}

function subscribe(listener: () => void): () => void {
  const id = onLangChange(listener);
  return () => events.off(id);
}

/** Rerenders components outside the context, such as dialogs, when the language changes. */
export const useLangName = (): string | undefined =>
  useSyncExternalStore(subscribe, () => lang.name);
