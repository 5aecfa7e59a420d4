import { LangHelper } from "@/utils/lang-helper";

/** Texts that the main process shows itself. Empty until the first page sends them. */
export const mainLang = new LangHelper();
