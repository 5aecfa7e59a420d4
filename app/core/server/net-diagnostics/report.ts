/** Results of a diagnosis. Users copy them and send them to others, so secrets are masked. */
import { lang } from "@/core/lang";
import type { OptionalLangKey } from "@/utils/lang-helper";
import { maskSecrets } from "@/utils/mask-secrets";
import { formatString } from "@/utils/string-helper";

export type DiagnosisType = "info" | "success" | "warning" | "error";

export interface DiagnosisResult {
  /** Position in the list. */
  readonly id: number;
  readonly type: DiagnosisType;
  readonly code?: string;
  readonly message: string;
  readonly suggestions?: readonly string[];
  /** Additional output, for example a server's reply. Shown on request. */
  readonly detail?: string;
  readonly time: number;
  /** Data of the step, for example the host name. */
  readonly [stepField: string]: unknown;
}

export type OnDiagnosisResult = (
  result: DiagnosisResult,
  results: readonly DiagnosisResult[],
) => unknown;

interface Finding {
  readonly code?: string;
  readonly message?: string;
  readonly detail?: unknown;
  readonly time?: number;
  readonly error?: unknown;
  readonly [stepField: string]: unknown;
}

const STYLES = { info: "blue", success: "green", warning: "orange", error: "red" } as const;

const textFor = (key: OptionalLangKey): string => lang.string(key, "");

/** Returns the message, or the text of the error code if there is none. */
function describe({ message, ...finding }: Finding): string {
  if (message !== undefined || !finding.code) return message ?? "";
  return formatString(textFor(`error.${finding.code}`), finding);
}

export class Report {
  readonly results: DiagnosisResult[] = [];

  constructor(private readonly onResult?: OnDiagnosisResult) {}

  count(type: DiagnosisType): number {
    return this.results.filter((result) => result.type === type).length;
  }

  add(type: DiagnosisType, finding: Finding): void {
    const { code, detail, time = Date.now() } = finding;
    const suggestions = code && textFor(`error.suggestion.${code}`);
    const result: DiagnosisResult = {
      ...finding,
      id: this.results.length,
      type,
      time,
      message: maskSecrets(describe(finding)),
      detail: detail ? maskSecrets(String(detail)) : undefined,
      ...(suggestions && { suggestions: formatString(suggestions, finding).split("|") }),
    };
    this.results.push(result);
    const title = [type.toUpperCase(), `${STYLES[type]}Bg`, code ? `[${code}]` : "", "bold"];
    console.collapse("Diagnostics", "grayBg", ...title, result.message, "");
    console.log(result.detail ?? "");
    console.groupEnd();
    this.onResult?.(result, [...this.results]);
  }
}
