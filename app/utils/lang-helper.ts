import type { LangKey } from "@/lang/zh-cn";
import { isRecord } from "./is-record";
import "./console-style";
import { formatString } from "./string-helper";
import { TextMap, type TextTable } from "./text-map";

export type { LangKey };

/** Keys that a rebranded build or a language file may have; their readers bring a default. */
export type OptionalLangKey =
  | "app.title"
  | "app.homepage"
  | "chat.blockedCommitterTip"
  | "common.notificationIconLabel"
  | `error.${string}`;

const textFrom = (value: unknown): string =>
  value === undefined || value === null ? "" : String(value);

/** The texts of the language in use, its name, and how an error reads in it. */
export class LangHelper extends TextMap<LangKey, OptionalLangKey> {
  private langName: string | undefined;

  constructor(name?: string, data?: TextTable) {
    super(data);
    this.langName = name;
  }

  /** Nothing until the first table has been loaded. */
  get name(): string | undefined {
    return this.langName;
  }

  change(name: string, data: TextTable): void {
    this.setData(data);
    this.langName = name;
  }

  /** What a person reads of an error: an error object, its code, or a record like one. */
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
    // A server's own words are shown as they stand, where the language has no better ones.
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
