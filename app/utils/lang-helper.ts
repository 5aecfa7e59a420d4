import type { LangKey } from "@/lang/zh-cn";
import { isRecord } from "./is-record";
import "./console-style";
import { formatString } from "./string-helper";
import { TextMap, type TextTable } from "./text-map";

export type { LangKey };

/** Optional keys of rebranded builds and language files. Callers provide a default. */
export type OptionalLangKey =
  | "app.title"
  | "app.homepage"
  | "chat.blockedCommitterTip"
  | "common.notificationIconLabel"
  | `error.${string}`;

const textFrom = (value: unknown): string =>
  value === undefined || value === null ? "" : String(value);

/** Texts and error messages in the current language. */
export class LangHelper extends TextMap<LangKey, OptionalLangKey> {
  private langName: string | undefined;

  constructor(name?: string, data?: TextTable) {
    super(data);
    this.langName = name;
  }

  /** Undefined until the first language is loaded. */
  get name(): string | undefined {
    return this.langName;
  }

  change(name: string, data: TextTable): void {
    this.setData(data);
    this.langName = name;
  }

  /** Returns the message for an error object, an error code or a similar record. */
  error(error: unknown): string {
    if (!error) {
      console.collapse("LANG.error", "redBg", "<Unknown Error>", "redPale");
      console.log("error", error);
      console.groupEnd();
      return "<Unknown Error>";
    }
    if (typeof error === "string") {
      return this.textOf(error.startsWith("error.") ? error : `error.${error}`) ?? error;
    }
    if (!isRecord(error)) return String(error);
    const { code, extras } = error;
    // The server's own text is used if the language table has none.
    const reason = isRecord(extras) ? textFrom(extras.reason) : "";
    const isVague = code === "HTTP_DATA_ERROR" || this.textOf(`error.${code}`) === undefined;
    if (reason && code && isVague) return reason;
    const text = this.sentenceFor(error);
    const values = error.formats ?? error.extras;
    if (text === "" || values === undefined || values === null) return text;
    return Array.isArray(values) ? formatString(text, ...values) : formatString(text, values);
  }

  private sentenceFor({ code, message }: Record<string, unknown>): string {
    if (code) return this.textOf(`error.${code}`) ?? `${textFrom(message)}[${code}]`;
    return message ? (this.textOf(`error.${message}`) ?? String(message)) : "";
  }
}
