/** A web page with a title bar, whose buttons navigate, reload and share the page. */
import {
  type CSSProperties,
  type HTMLAttributes,
  type MouseEvent,
  useEffect,
  useEffectEvent,
  useState,
} from "react";
import Avatar from "@/components/avatar";
import Button from "@/components/button";
import { showContextMenu } from "@/components/context-menu";
import Icon from "@/components/icon";
import { showMessager } from "@/components/messager";
import config from "@/config";
import { executeCommand } from "@/core/commander";
import platform from "@/platform";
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
import "./webview-frame.css";

type TitleListener = NonNullable<WebViewProps["onPageTitleUpdated"]>;

export interface WebviewOptions
  extends Omit<
    WebViewProps,
    "ref" | "src" | "modalId" | "nodeintegration" | "onLoadingChange" | "onPageTitleUpdated"
  > {
  /** Shown until the page reports its title. */
  readonly initialTitle?: string;
}

export interface WebviewFrameProps extends Omit<HTMLAttributes<HTMLDivElement>, "title"> {
  /** An address, or a function that returns it. */
  src: string | (() => string | Promise<string>);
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

interface Tool {
  readonly icon: string;
  readonly label: string | undefined;
  readonly disabled?: boolean;
  readonly click: () => unknown;
  readonly onContextMenu?: (event: MouseEvent) => void;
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

  const findAddress = useEffectEvent(async () => {
    if (typeof src === "function") setAddress((await src()) || "");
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

  const reload = (ignoreCache = false): void => {
    setIsLoading(true);
    view?.reloadWebview(ignoreCache);
  };

  const copyAddress = (): void => {
    platform.call("clipboard.writeText", maskSecrets(getAddress()));
    showMessager(lang.string("common.copied"), {
      type: "success",
      autoHide: true,
      backdrop: false,
    });
  };

  const showReloadMenu = (event: MouseEvent): void => {
    event.preventDefault();
    const label = lang.string("webview.foreceReload");
    const position = { x: event.clientX, y: event.clientY, direction: "bottom-left" };
    showContextMenu(position, [{ label, click: () => reload(true) }]);
  };

  const tools: readonly (Tool | false)[] = [
    {
      icon: "auto-fix",
      label: lang.string("ext.app.openDevTools"),
      click: () => webview?.openDevTools(),
    },
    {
      icon: "link",
      label: lang.string("common.copyLink"),
      click: copyAddress,
    },
    {
      icon: "open-in-new",
      label: lang.string("webview.openInBrowser"),
      click: openInBrowser,
    },
    !config.ui["webview.frame.hiddenNavButtons"] && {
      icon: "arrow-left",
      label: lang.string("webview.goBack"),
      disabled: !page.canGoBack,
      click: () => webview?.goBack(),
    },
    !config.ui["webview.frame.hiddenNavButtons"] && {
      icon: "arrow-right",
      label: lang.string("webview.goForward"),
      disabled: !page.canGoForward,
      click: () => webview?.goForward(),
    },
    isLoading
      ? {
          icon: "close-circle-outline",
          label: lang.string("webview.stopLoad"),
          click: () => (webview ?? view?.iframe)?.stop(),
        }
      : {
          icon: "reload",
          label: lang.string("webview.reload"),
          click: () => reload(),
          onContextMenu: showReloadMenu,
        },
    displayId !== undefined && {
      icon: isMaximized ? "window-restore" : "window-maximize",
      label: isMaximized ? lang.string("common.restore") : lang.string("webview.maximize"),
      click: () => setIsMaximized(!isMaximized),
    },
  ];

  return (
    <div {...rest} className={classes("webview-frame", className, { fullscreen: isMaximized })}>
      <header
        className={classes("webview-frame-bar", { "user-app-dragable": displayId === undefined })}
        style={titleBarStyle}
      >
        {isLoading ? (
          <Icon name="loading" className="spin muted" size={20} />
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
        {tools.map(
          (tool) =>
            tool && (
              <Button
                key={tool.icon}
                className="iconbutton hint--bottom-left"
                icon={tool.icon}
                data-hint={tool.label}
                disabled={tool.disabled}
                onClick={tool.click}
                onContextMenu={tool.onContextMenu}
              />
            ),
        )}
      </header>
      <WebView
        {...options}
        // Options come from links and packages, too. Only apps can request access to the system.
        nodeintegration={false}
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
