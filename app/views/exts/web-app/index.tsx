import { useEffect, useEffectEvent, useState } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import { showConfirm } from "@/components/modal";
import replaceable from "@/components/replaceable";
import { events } from "@/core/events";
import { isUserOnline } from "@/core/profile";
import { isOSType } from "@/core/ui/browser-window";
import type { OpenedApp, RedirectConfirm } from "@/exts/opened-app";
import { canRedirect, isFileOfApp, isOnSiteOfApp, onRequestRedirectInApp } from "@/exts/ui";
import { readAddress } from "@/utils/embedded-page";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import WebView, { type WebViewHandle } from "@/views/common/webview";
import type { PageApp } from "@/views/common/webview/page-rights";
import AppHeader from "./app-header";
import useFirstPage from "./use-first-page";
import "./web-app.css";

export interface WebAppProps {
  app: OpenedApp;
  className?: string;
  /** The question to ask before each redirect, or whether to ask the usual one. */
  confirmOnRedirect?: RedirectConfirm;
  onLoadingChange?: (isLoading: boolean) => void;
  /** Receives an empty text for pages without a title. */
  onPageTitleUpdated?: (title: string) => void;
}

interface FailureProps {
  error: unknown;
  reload: () => void;
}

function Failure({ error, reload }: FailureProps) {
  const [lang] = useLang();
  const isOnline = isUserOnline();
  return (
    <div className="note dock center-content" role="alert">
      <Icon name={isOnline ? "cloud-alert-outline" : "cloud-off-outline"} />
      {isOnline ? lang.error(error) : lang.string("exts.appOffline")}
      {isOnline && <Button label={lang.string("common.rerequest")} onClick={reload} />}
    </div>
  );
}

/** Shows an app that is a web page, with the styles and scripts of its package. */
function WebApp({
  app: opened,
  className,
  confirmOnRedirect = false,
  onLoadingChange,
  onPageTitleUpdated,
}: WebAppProps) {
  const [lang] = useLang();
  const { app } = opened;
  const [id] = useState(fuid);
  const [view, setView] = useState<WebViewHandle | null>(null);
  const [title, setTitle] = useState("");
  const { address, isWaiting, error, reload } = useFirstPage(opened);
  const webview = view?.webview ?? null;
  const [hasFailed, setFailed] = useState(false);
  useReconnect(hasFailed, () => view?.reloadWebview());
  const isLocal = app.isLocalWebView && isFileOfApp(app, address);

  const [pageApp] = useState(
    (): PageApp => ({
      name: opened.name,
      isOwnPage: (page) => isOnSiteOfApp(opened.app, page),
      isTrusted: () => opened.app.isBuildInOrRemote || opened.app.hasOwnCode,
    }),
  );

  /** Access to the system can't be given or taken later, so files and web pages need views of their own. */
  const canLoad = (url: string): boolean =>
    canRedirect(app, url) && isFileOfApp(app, url) === isLocal;
  const redirect = useEffectEvent(async (url: string, confirm: RedirectConfirm) => {
    if (!webview || readAddress(webview) === url) return;
    const choosesPage = app.hasModuleMethod("onRedirectInApp");
    if (!choosesPage && !canLoad(url)) return;
    const question = confirm || confirmOnRedirect;
    const usual = lang.format("ext.app.redirectConfirm", { url });
    const text = question === true ? usual : question;
    if (text && !(await showConfirm(text, { className: "web-app-question" }))) return;
    const target = choosesPage ? await app.callModuleMethod("onRedirectInApp", url) : url;
    if (typeof target === "string" && canLoad(target)) await webview.loadURL(target);
  });
  useEffect(() => {
    const subscription = onRequestRedirectInApp(opened.id, (url, confirm) => {
      redirect(url, confirm).catch(console.warn);
    });
    return () => events.off(subscription);
  }, [opened]);

  useEffect(() => {
    opened.webview = webview;
    return () => {
      opened.webview = null;
    };
  }, [opened, webview]);
  useEffect(
    () => () => {
      opened.app.tryCallModuleMethod("onWebviewDestroyed", { id });
    },
    [opened, id],
  );

  const handleTitle = (pageTitle: string, explicitSet: boolean): void => {
    setTitle(pageTitle);
    onPageTitleUpdated?.(explicitSet ? pageTitle || opened.displayName : "");
    app.tryCallModuleMethod("onWebviewTitleUpdated", { title: pageTitle, explicitSet, id });
  };

  return (
    <div className={classes("web-app dock column", className)} aria-busy={isWaiting}>
      {!isOSType("mac") && <AppHeader opened={opened} title={title} />}
      <div className="web-app-page">
        {error ? (
          <Failure error={error} reload={reload} />
        ) : (
          <WebView
            ref={setView}
            src={address}
            app={pageApp}
            nodeintegration={isLocal}
            startScript={app.webViewStartScript}
            loadingContent={lang.string("common.loading")}
            {...(app.injectCSS && { insertCss: app.injectCSS })}
            executeScript={app.injectScript}
            onLoadingChange={(isLoading, errorCode) => {
              // After a failure, the end of loading is reported again.
              if (isLoading || errorCode !== undefined) setFailed(!isLoading);
              onLoadingChange?.(isLoading);
            }}
            onPageTitleUpdated={handleTitle}
            onDomReady={(newWebview) => {
              // The element gives access to the whole page of the client.
              const isAllowed = app.hasPermission("window.document");
              app.tryCallModuleMethod("onWebviewDomReady", {
                id,
                ...(isAllowed && { newWebview }),
              });
            }}
          />
        )}
      </div>
    </div>
  );
}

export default replaceable("views/exts/WebApp", WebApp);
