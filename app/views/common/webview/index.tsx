/**
 * Shows a web page inside a view. Usually the page is embedded and has a bridge to the client; callers can
 * ask for a plain frame instead.
 */
import {
  type CSSProperties,
  isValidElement,
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import Spinner from "@/components/spinner";
import { events } from "@/core/events";
import platform from "@/platform";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import { isRecord } from "@/utils/is-record";
import { maskSecrets } from "@/utils/mask-secrets";
import { onUpdateViewStyle, requestUpdateViewStyle } from "@/views/common/update-view";
import { useIsChatFile } from "./client";
import EmbeddedPage from "./embedded-page";
import FullScreenBar from "./full-screen-bar";
import LoadFailure, { type LoadFailureProps } from "./load-failure";
import PageAlert from "./page-alert";
import type { PageApp } from "./page-rights";
import PlainPage, { FramedPage } from "./plain-page";
import { type PageExtras, type PageScripts, preparePage } from "./prepare-page";
import "./webview.css";

export type LoadingListener = (
  isLoading: boolean,
  errorCode?: number,
  errorDescription?: string,
  failedAddress?: string,
) => unknown;

export interface WebViewHandle {
  /** Null in a plain frame, and until there is an address. */
  readonly webview: HTMLWebViewElement | null;
  /** Null unless the page is in a plain frame. */
  readonly iframe: FramedPage | null;
  reloadWebview(ignoreCache?: boolean): void;
}

export interface WebViewProps extends PageExtras {
  ref?: Ref<WebViewHandle>;
  src?: string;
  className?: string;
  style?: CSSProperties;
  /** "auto" and "webview" embed the page, any other value shows it in a plain frame. */
  type?: "auto" | "webview" | (string & {});
  /** When the view becomes visible. With any other value, the page has to request it. */
  showCondition?: "immediately" | "domReady" | (string & {});
  /** Milliseconds after which the view becomes visible in any case. */
  maxLoadingTime?: number;
  /** A text or an element; false shows nothing. */
  loadingContent?: ReactNode;
  /** Requests access to the system. Only pages that are files of a package get it. */
  nodeintegration?: boolean;
  /** The address of a file whose script runs in each page before the page's own scripts. */
  startScript?: string | undefined;
  /** Whether the page's own dialogs are off. */
  disableDialogs?: boolean;
  /** The id of the dialog around the view. The page can resize and close it. */
  modalId?: string;
  /** The app that the view belongs to. Its pages get more rights. Has to stay the same object. */
  app?: PageApp;
  onLoadingChange?: LoadingListener;
  onPageTitleUpdated?: (title: string, isExplicit: boolean) => unknown;
  onDomReady?: (webview: HTMLWebViewElement | null) => unknown;
  onNavigate?: (address: string, event: Event) => unknown;
}

/** Further alerts are dropped, because a page can open them faster than anybody can close them. */
const MOST_ALERTS = 50;

const isSet = (flag: unknown): boolean => Boolean(flag) && flag !== "false";
const isCleared = (flag: unknown): boolean => flag === false || flag === "false";

/** Whether a view is hidden after a style update with these options. */
function readWaiting(options: unknown, isWaiting: boolean): boolean {
  if (!isRecord(options)) return isWaiting;
  const { show, hide } = options;
  return isWaiting ? !(isSet(show) || isCleared(hide)) : isSet(hide) || isCleared(show);
}

export default function WebView(props: WebViewProps) {
  const { src = "", className, style, loadingContent, modalId, onLoadingChange } = props;
  const { type = "auto", showCondition = "immediately", maxLoadingTime = 10_000 } = props;
  const [viewId] = useState(fuid);
  const [isPlain] = useState(() => type !== "webview" && !(type === "auto" && platform.isDesktop));
  const [webview, setWebview] = useState<HTMLWebViewElement | null>(null);
  const [frame, setFrame] = useState<HTMLIFrameElement | null>(null);
  const [isWaiting, setIsWaiting] = useState(showCondition !== "immediately");
  const [failure, setFailure] = useState<LoadFailureProps | null>(null);
  const [alerts, setAlerts] = useState<readonly string[]>([]);
  /** The initial style, overwritten by style updates. */
  const [ownStyle, setOwnStyle] = useState(style);
  const title = useRef("");

  const handleStyle = useEffectEvent((given: CSSProperties | null, options: unknown) => {
    setIsWaiting((isNow) => readWaiting(options, isNow));
    if (modalId) requestUpdateViewStyle(modalId, given).catch(console.warn);
    else if (given) setOwnStyle((before) => ({ ...before, ...given }));
  });
  useEffect(() => {
    const subscription = onUpdateViewStyle(viewId, (...update) => handleStyle(...update));
    return () => events.off(subscription);
  }, [viewId]);

  const isShownLater = showCondition !== "immediately";
  useEffect(() => {
    if (!isShownLater) return undefined;
    const timer = setTimeout(() => setIsWaiting(false), maxLoadingTime);
    return () => clearTimeout(timer);
  }, [isShownLater, maxLoadingTime]);

  useImperativeHandle(props.ref, () => {
    const iframe = frame && new FramedPage(frame);
    return {
      webview,
      iframe,
      reloadWebview(ignoreCache = false) {
        iframe?.reload();
        if (ignoreCache) webview?.reloadIgnoringCache();
        else webview?.reload();
      },
    };
  }, [webview, frame]);

  const handleLoading = (isLoading: boolean): void => {
    onLoadingChange?.(isLoading);
    if (isLoading) setFailure(null);
  };

  const handleDomReady = (page: PageScripts | null): void => {
    if (page) preparePage(page, viewId, style?.height === "auto", props);
    props.onDomReady?.(webview);
    if (showCondition === "domReady") setIsWaiting(false);
  };

  const isFile = useIsChatFile(src);
  const drawPage = (): ReactNode =>
    // A plain frame would give the file the user's cookies.
    isPlain && !isFile ? (
      <PlainPage
        src={src}
        viewId={viewId}
        setFrame={setFrame}
        onLoading={handleLoading}
        onDomReady={handleDomReady}
      />
    ) : (
      <EmbeddedPage
        src={src}
        viewId={viewId}
        modalId={modalId}
        app={props.app}
        isChatFile={isFile}
        nodeintegration={props.nodeintegration ?? false}
        startScript={props.startScript}
        disableDialogs={props.disableDialogs ?? true}
        webview={webview}
        setWebview={setWebview}
        onLoading={handleLoading}
        onDomReady={handleDomReady}
        onFailure={(code, description, address) => {
          onLoadingChange?.(false, code, description, address);
          setFailure({ address, code, description });
          console.warn("Cannot load webview", code, description, maskSecrets(address));
        }}
        onTitle={(text, isExplicit) => {
          title.current = text;
          props.onPageTitleUpdated?.(text, isExplicit);
        }}
        onNavigate={props.onNavigate}
        onAlert={(text) => setAlerts((texts) => [...texts, text].slice(0, MOST_ALERTS))}
      />
    );

  const hasLoadingPane = !src || (isWaiting && !failure);
  return (
    <>
      {src !== "" && (
        <div
          className={classes("webview-holder", className, { "is-waiting": isWaiting })}
          style={{ ...style, ...ownStyle }}
        >
          {drawPage()}
          <FullScreenBar webview={webview} isChatFile={isFile} />
          {alerts[0] !== undefined && (
            <PageAlert text={alerts[0]} close={() => setAlerts(alerts.slice(1))} />
          )}
        </div>
      )}
      {src !== "" && failure && <LoadFailure {...failure} />}
      {hasLoadingPane && loadingContent !== false && (
        <div className="webview-loading">
          {isValidElement(loadingContent) ? (
            loadingContent
          ) : (
            <Spinner label={loadingContent || maskSecrets(title.current || src)} />
          )}
        </div>
      )}
    </>
  );
}
