/** A web page with a title bar, whose buttons navigate, reload and share the page. */
import {
  type CSSProperties,
  type HTMLAttributes,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import Avatar from "@/components/avatar";
import { executeCommand } from "@/core/commander";
import { readAddress } from "@/utils/embedded-page";
import { classes } from "@/utils/html-helper";
import { maskSecrets } from "@/utils/mask-secrets";
import useLang from "@/views/common/use-lang";
import WebView, {
  type LoadingListener,
  type WebViewHandle,
  type WebViewProps,
} from "@/views/common/webview";
import { useIsChatFile } from "@/views/common/webview/client";
import { usePageState } from "./page-state";
import PageTools, { ToolButton } from "./page-tools";
import "./webview-frame.css";

type TitleListener = NonNullable<WebViewProps["onPageTitleUpdated"]>;

export interface WebviewOptions
  extends Omit<
    WebViewProps,
    | "ref"
    | "src"
    | "modalId"
    | "nodeintegration"
    | "startScript"
    | "onLoadingChange"
    | "onPageTitleUpdated"
  > {
  /** Shown until the page reports its title. */
  readonly initialTitle?: string;
}

export interface WebviewFrameProps extends Omit<HTMLAttributes<HTMLDivElement>, "title"> {
  /** An address, or a function that returns it. The function receives the element of the frame. */
  src: string | ((frame: HTMLElement) => string | Promise<string>);
  options?: WebviewOptions | undefined;
  /** Shown instead of the page's titles. */
  title?: string | undefined;
  /** Name or address of an icon, shown until the page reports its own. */
  favicon?: string | undefined;
  titleBarStyle?: CSSProperties | undefined;
  /** The id of the dialog around the frame. Adds a button to maximise it. */
  displayId?: string;
  isMaximizeOnPopup?: boolean;
  /** Opens addresses instead of the system's browser. */
  onRequestOpenUrl?: (address: string) => unknown;
  onLoadingChange?: LoadingListener;
  onPageTitleUpdated?: TitleListener;
}

export default function WebviewFrame({
  src,
  options: { initialTitle, ...options } = {},
  title: fixedTitle,
  favicon = "mdi-web",
  titleBarStyle,
  displayId,
  isMaximizeOnPopup = false,
  onRequestOpenUrl,
  onLoadingChange,
  onPageTitleUpdated,
  className,
  ...rest
}: WebviewFrameProps) {
  const [lang] = useLang();
  const [view, setView] = useState<WebViewHandle | null>(null);
  const [address, setAddress] = useState(typeof src === "string" ? src : "");
  const [pageTitle, setPageTitle] = useState(initialTitle);
  const [isLoading, setIsLoading] = useState(false);
  const [isMaximized, setIsMaximized] = useState(isMaximizeOnPopup);
  const webview = view?.webview;
  const page = usePageState(webview);
  const title = fixedTitle || maskSecrets(pageTitle || address);
  const isFile = useIsChatFile(address);
  // The icon is requested with the user's cookies, which a file from a chat must not use.
  const icon = (!isFile && page.icon) || favicon;

  const frame = useRef<HTMLDivElement>(null);
  const findAddress = useEffectEvent(async () => {
    if (typeof src === "function" && frame.current) setAddress((await src(frame.current)) || "");
  });
  useEffect(() => {
    findAddress().catch(console.error);
  }, []);

  const getAddress = (): string =>
    (webview ? readAddress(webview) : view?.iframe?.getURL()) || address;

  const openInBrowser = (): void => {
    if (onRequestOpenUrl) onRequestOpenUrl(getAddress());
    else executeCommand("openUrlInBrowser", getAddress()).catch(console.warn);
  };

  return (
    <div
      {...rest}
      ref={frame}
      className={classes("webview-frame", className, { fullscreen: isMaximized })}
    >
      <header
        className={classes("webview-frame-bar", { "user-app-dragable": displayId === undefined })}
        style={titleBarStyle}
      >
        {isLoading ? (
          <Avatar icon="loading" iconClassName="spin muted" size={26} iconSize={20} />
        ) : (
          <Avatar
            auto={icon}
            size={26}
            iconSize={20}
            imageErrorView={<Avatar auto={favicon} size={26} iconSize={20} />}
          />
        )}
        <div id={displayId && `${displayId}-title`} className="title" title={title}>
          {title}
        </div>
        <PageTools
          view={view}
          page={page}
          getAddress={getAddress}
          openInBrowser={openInBrowser}
          isLoading={isLoading}
          onReload={() => setIsLoading(true)}
        />
        {displayId !== undefined && (
          <ToolButton
            icon={isMaximized ? "window-restore" : "window-maximize"}
            label={lang.string(isMaximized ? "common.restore" : "webview.maximize")}
            onClick={() => setIsMaximized(!isMaximized)}
          />
        )}
      </header>
      <WebView
        {...options}
        // Options come from links and packages, too. Only apps can request access to the system or name a script.
        nodeintegration={false}
        startScript={undefined}
        ref={setView}
        src={address}
        {...(displayId !== undefined && { modalId: displayId })}
        onLoadingChange={(isNow, ...details) => {
          setIsLoading(isNow);
          onLoadingChange?.(isNow, ...details);
        }}
        onPageTitleUpdated={(text, isExplicit) => {
          if (fixedTitle) return;
          setPageTitle(text);
          onPageTitleUpdated?.(text, isExplicit);
        }}
      />
    </div>
  );
}
