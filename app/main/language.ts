import { LangHelper } from "@/utils/lang-helper";

/** The main process's own few texts; empty until the first page passes them on. */
export const mainLang = new LangHelper();
