export { LangContext, type LangContextValue } from "@/core/lang/lang-context";
