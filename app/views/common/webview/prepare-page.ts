/** Adds the bridge and the caller's extras to an embedded page, each time a document has loaded. */
import { isRecord } from "@/utils/is-record";
import { maskSecrets } from "@/utils/mask-secrets";
import { parseValue } from "@/utils/parse-value";
import { buildBridgeScript } from "./bridge";
import { buildFormScript } from "./fill-form";

export interface PageExtras {
  /** A stylesheet. */
  readonly insertCss?: string;
  readonly executeScript?: string | { readonly code: string; readonly userGesture?: boolean };
  readonly onExecuteScript?: () => void;
  /**
   * Values of form fields by selector, also as JSON. The entries "$click", "$submit", "$focus", "$input"
   * and "$paste" are selectors of elements on which such an event is dispatched afterwards.
   */
  readonly injectForm?: string | Readonly<Record<string, unknown>>;
  /** Returned by the page's function `getKRTInjectData`. */
  readonly injectData?: unknown;
  /** Width of the card around the view. */
  readonly fluidWidth?: number | (() => number);
}

/** The scripts run in the order in which they are given. */
export interface PageScripts {
  insertCSS(css: string): unknown;
  run(code: string, userGesture?: boolean): Promise<unknown>;
}

const ignore = (): void => {};

async function runScript(
  page: PageScripts,
  { executeScript = "", onExecuteScript }: PageExtras,
): Promise<void> {
  const { code, userGesture = false } =
    typeof executeScript === "string" ? { code: executeScript } : executeScript;
  if (!code) return;
  try {
    await page.run(code, userGesture);
  } catch (error) {
    console.warn("Webview.executeScript", error);
    return;
  }
  console.log("Webview.executeScript", maskSecrets(code));
  onExecuteScript?.();
}

function fillForm(page: PageScripts, injectForm: PageExtras["injectForm"]): void {
  const data = typeof injectForm === "string" ? parseValue(injectForm) : injectForm;
  if (!isRecord(data)) throw new Error("The data for an embedded page's form can't be read.");
  // Without the values, which can be passwords.
  const note = () => console.log("Webview.injectForm", Object.keys(data));
  page.run(buildFormScript(data)).then(note, ignore);
}

/** @param fitsHeight whether the view is as high as its page */
export function preparePage(
  page: PageScripts,
  viewId: string,
  fitsHeight: boolean,
  extras: PageExtras,
): void {
  const { insertCss, injectForm, injectData, fluidWidth = 0 } = extras;
  if (insertCss) {
    page.insertCSS(insertCss);
    console.log("Webview.insertCSS", insertCss);
  }
  const cardWidth = typeof fluidWidth === "function" ? fluidWidth() : fluidWidth;
  const data = injectData == null ? undefined : JSON.stringify(injectData);
  page.run(buildBridgeScript({ viewId, cardWidth, fitsHeight, injectData: data })).catch(ignore);
  void runScript(page, extras);
  if (injectForm) fillForm(page, injectForm);
}
