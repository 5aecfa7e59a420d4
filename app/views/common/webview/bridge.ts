/** The functions with which an embedded page sends requests to the client. */

interface BridgeSettings {
  readonly viewId: string;
  readonly cardWidth: number;
  readonly fitsHeight: boolean;
  /** JSON. */
  readonly injectData: string | undefined;
}

type Params = readonly (string | number | boolean)[];

/** Runs among the page's own scripts, and can only use what is defined inside. */
function installBridge({ viewId, cardWidth, fitsHeight, injectData }: BridgeSettings): void {
  const join = (items: Params): string => items.map(encodeURIComponent).join("/");

  const describeArguments = (options: unknown, params: Params): string => {
    if (typeof options === "string") return join([options, ...params]);
    if (Array.isArray(options)) return join(options);
    if (typeof options !== "object" || options === null) return "";
    const pairs = Object.entries(options);
    return `?${pairs.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join("&")}`;
  };

  const callKRTCommand = (command: string, options?: unknown, ...params: Params): void => {
    window.open(`krt:${command}/${describeArguments(options, params)}`, "_blank");
  };

  const setKRTViewStyle = (style?: unknown, options?: object): void => {
    const text = typeof style === "string" ? style : JSON.stringify(style);
    const end = text === undefined ? "" : `/${encodeURIComponent(text)}`;
    callKRTCommand(`updateViewStyle/${viewId}${end}`, options);
  };

  const adjustKRTViewHeight = (
    height = document.body.clientHeight,
    onlyIncrease = false,
  ): number | undefined => {
    const last: unknown = Reflect.get(window, "lastKRTViewHeight");
    if (onlyIncrease && typeof last === "number" && height < last) return undefined;
    Object.assign(window, { lastKRTViewHeight: height });
    setKRTViewStyle({ height });
    return height;
  };

  Object.assign(window, {
    callKRTCommand,
    setKRTViewStyle,
    adjustKRTViewHeight,
    showKRTView: (show = true) => setKRTViewStyle(null, { show }),
    getKRTViewID: () => viewId,
    getKRTCardFullWidth: () => cardWidth,
    ...(injectData !== undefined && { getKRTInjectData: () => JSON.parse(injectData) }),
  });
  if (fitsHeight) adjustKRTViewHeight();
  Object.assign(window, { tavoReady: true });
  window.dispatchEvent(new Event("tavo-ready"));
}

export const buildBridgeScript = (settings: BridgeSettings): string =>
  `(${installBridge})(${JSON.stringify(settings)})`;
