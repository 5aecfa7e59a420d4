export { useLang as default } from "@/core/lang/lang-context";
