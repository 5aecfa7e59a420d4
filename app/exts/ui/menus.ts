/** Context menus of extensions, apps and opened apps. */
import { executeCommand } from "@/core/commander";
import { addContextMenuCreator, type MaybeMenuEntry, type MenuContext } from "@/core/context-menu";
import { lang } from "@/core/lang";
import { isRoutePathMatch } from "@/core/ui/router";
import { openUrlInBrowser } from "@/core/ui/url";
import { AppExtension } from "@/exts/app-extension";
import type { Extension } from "@/exts/base-extension";
import { getAppExt, getExt, triggerExtensionChange } from "@/exts/exts";
import { saveExtensionData, setExtensionDisabled, setExtensionEnabled } from "@/exts/manager";
import type { OpenedApp } from "@/exts/opened-app";
import platform from "@/platform";
import { type PageSteps, readAddress, readSteps } from "@/utils/embedded-page";
import {
  installExtension,
  reloadOpenedApp,
  showExtensionDetailDialog,
  tryUninstallExtension,
} from "./actions";
import { createMenuItems, type MenuRow } from "./menu-rows";
import { closeApp, getOpenedApp, isCurrentOpenedApp, openApp } from "./opened-apps";

/**
 * Lists what the creators below read from a context. Extensions and apps can come as names, an
 * opened app only as the object itself.
 */
declare module "@/core/context-menu" {
  interface MenuContext {
    /** A record or its name. */
    extension?: Extension | string;
    app?: AppExtension | string;
    openedApp?: OpenedApp;
    /** Draws the view again to which the menu belongs. */
    refreshUI?: () => void;
  }
}

/**
 * Serves both pin rows, since it flips the flag instead of setting a given value.
 */
function togglePin(given: AppExtension): void {
  // An update can have replaced the record while the menu was open.
  const app = getAppExt(given.name) ?? given;
  app.pinnedOnMenu = !app.pinnedOnMenu;
  saveExtensionData(app);
}

const canPin = ({ canPinnedOnMenu }: AppExtension): boolean => canPinnedOnMenu;

/**
 * The two rows exclude each other, and an app that can't be pinned gets neither. They are a table
 * of their own because three menus include them.
 */
const PIN: readonly MenuRow<AppExtension>[] = [
  {
    label: "ext.app.pinnedOnMenu",
    when: (app) => canPin(app) && !app.pinnedOnMenu,
    click: togglePin,
  },
  {
    label: "ext.app.unpinnedOnMenu",
    when: (app) => canPin(app) && app.pinnedOnMenu,
    click: togglePin,
  },
];

/** The company decides about its extensions, unless it leaves the choice to the user. */
export const canSwitch = ({ buildIn, isRemote, optional }: Extension): boolean =>
  !buildIn && (!isRemote || optional);

/** Everybody can try again to start what the client keeps off after a failure. */
export const canEnable = (extension: Extension): boolean =>
  extension.offReason
    ? extension.offReason === "EXT_START_UNFINISHED"
    : extension.disabled && canSwitch(extension);

const isUninstallable = ({ isBuildInOrRemote }: Extension): boolean => !isBuildInOrRemote;

/**
 * The two "cannotUninstall" rows have no click, so createMenuItems disables them: they tell why
 * "ext.uninstall" is missing. An extension that is both built in and remote gets only the first.
 */
const STATE: readonly MenuRow<Extension>[] = [
  { label: "ext.enable", when: canEnable, click: setExtensionEnabled },
  {
    label: "ext.disable",
    when: (it) => !it.disabled && canSwitch(it),
    click: (it) => setExtensionDisabled(it),
  },
  { label: "ext.cannotUninstallBuildIn", when: ({ buildIn }) => buildIn },
  { label: "ext.cannotUninstallRemote", when: ({ buildIn, isRemote }) => !buildIn && isRemote },
  { label: "ext.uninstall", when: isUninstallable, click: (it) => tryUninstallExtension(it) },
];

/**
 * One of the first two rows is offered, depending on `available`. The divider has the condition of
 * the pin rows, because without them it would cut off the state rows that follow.
 */
const ENABLED_APP: readonly MenuRow<AppExtension>[] = [
  { label: "ext.openApp", when: ({ available }) => available, click: ({ name }) => openApp(name) },
  {
    // A computed label leaves the item without an id, and the missing click disables it.
    label({ needRestart }) {
      const reason = needRestart ? "ext.extension.needRestart" : "ext.unavailable";
      return `${lang.string("ext.openApp")} (${lang.string(reason)})`;
    },
    when: ({ available }) => !available,
  },
  { when: canPin },
  ...PIN,
];

/**
 * An unknown name gives an empty menu. A plug-in or a disabled app gets the state rows alone, so a
 * disabled app can't be opened or pinned from here.
 */
function createExtensionItems({ extension: given }: MenuContext): MaybeMenuEntry[] {
  const extension = typeof given === "string" ? getExt(given) : given;
  if (!extension) return [];
  const isEnabledApp = extension instanceof AppExtension && !extension.disabled;
  return [
    ...(isEnabledApp ? createMenuItems(ENABLED_APP, extension) : []),
    ...createMenuItems(STATE, extension),
  ];
}

/** @param page the page of the app to open, instead of the first one */
const openInBrowser = async (app: AppExtension, page?: string): Promise<void> => {
  const address = await app.getEntryUrl(page);
  if (address) await openUrlInBrowser(address);
};

const ABOUT: MenuRow<AppExtension> = { label: "ext.app.about", click: showExtensionDetailDialog };

/**
 * Rows without members are dividers. createMenuItems doesn't merge neighbouring ones, for instance
 * when an app can't be pinned; it returns them as they are.
 */
const APP: readonly MenuRow<AppExtension>[] = [
  { label: "ext.app.open", click: ({ name }) => openApp(name) },
  {
    label: "ext.app.openInBrowser",
    // Only the truth of the result counts, so a missing or empty address hides the row.
    when: ({ webViewUrl, isLocalWebView }) => webViewUrl && !isLocalWebView,
    click: (app) => openInBrowser(app),
  },
  {},
  ...PIN,
  {},
  { label: "ext.uninstall", when: isUninstallable, click: (it) => tryUninstallExtension(it) },
  {},
  ABOUT,
];

/**
 * A snapshot from the moment the menu is created. If the page moves on while the menu is open,
 * `address` still names the page that was shown then, and that one is copied, shared or opened.
 */
interface OpenedAppSubject {
  readonly opened: OpenedApp;
  readonly app: AppExtension;
  readonly webview: HTMLWebViewElement | null;
  /** Address of the page that is shown; empty without one. */
  readonly address: string;
  readonly steps: PageSteps | null;
}

/**
 * Tells closeApp whether the route is at this app. On "refresh" the app's record is announced as
 * changed, so that listeners hear of the closing although the record itself is the same.
 */
function close({ opened }: OpenedAppSubject): void {
  const result = closeApp(opened.id, isRoutePathMatch(opened.baseRoutePath));
  if (result === "refresh") triggerExtensionChange(opened.app);
}

const isOnWeb = ({ address, app }: OpenedAppSubject): boolean =>
  address !== "" && !app.isLocalWebView;

/** The server creates personal addresses for its apps, which must not be passed on. */
const canShareAddress = (subject: OpenedAppSubject): boolean =>
  isOnWeb(subject) && !subject.app.hasServerEntry;

/**
 * Asks for the entry address anew at each click. If there is none, the page stays where it is.
 */
async function goHome({ app, webview }: OpenedAppSubject): Promise<void> {
  const address = await app.getEntryUrl();
  if (address) await webview?.loadURL(address);
}

/**
 * The first four rows need a webview, so an app that is drawn without one starts with "close". The
 * default app has no "close" row.
 */
const OPENED_APP: readonly MenuRow<OpenedAppSubject>[] = [
  {
    label: "ext.app.refresh",
    when: ({ webview }) => webview,
    click: ({ webview }) => webview?.reload(),
  },
  {
    label: "ext.app.goBack",
    when: ({ webview }) => webview,
    // Missing steps count as not possible, which disables the item.
    disabled: ({ steps }) => !steps?.canGoBack,
    click: ({ webview }) => webview?.goBack(),
  },
  {
    label: "ext.app.goForward",
    when: ({ webview }) => webview,
    disabled: ({ steps }) => !steps?.canGoForward,
    click: ({ webview }) => webview?.goForward(),
  },
  { label: "ext.app.goHome", when: ({ webview }) => webview, click: goHome },
  {},
  { label: "ext.app.close", when: ({ opened }) => !opened.isDefault, click: close },
  { when: isOnWeb },
  {
    label: "ext.app.openInBrowser",
    when: isOnWeb,
    // Passes the shown page on, so the browser opens that one and not the app's first page.
    click: ({ app, address }) => openInBrowser(app, address),
  },
  {
    label: "ext.app.copyUrl",
    // The row depends on the platform too, because its click calls the clipboard function
    // directly.
    when: (it) => canShareAddress(it) && platform.has("clipboard.writeText"),
    click: ({ address }) => platform.call("clipboard.writeText", address),
  },
  {
    label: "ext.app.share",
    when: canShareAddress,
    click: ({ address }) => executeCommand("showChatShareDialog", address),
  },
];

/**
 * Separate from OPENED_APP because the pin rows come in between, and those take the app as their
 * subject instead of an OpenedAppSubject.
 */
const OPENED_APP_END: readonly MenuRow<OpenedAppSubject>[] = [
  {
    label: "ext.app.openDevTools",
    // The element can lack this method, and then the row is left out.
    when: ({ webview }) => webview && "openDevTools" in webview,
    click: ({ webview }) => webview?.openDevTools(),
  },
  {
    label: "ext.extensions.reload",
    when: ({ app }) => app.isDev,
    click: ({ opened }) => reloadOpenedApp(opened),
  },
];

/**
 * Reads the page once and gives all rows the same subject. Without a webview the address is empty
 * and `steps` is null, so the conditions above need no further checks.
 */
function createOpenedAppItems({ openedApp: opened }: MenuContext): MaybeMenuEntry[] {
  if (!opened) return [];
  const { app, webview } = opened;
  const address = webview ? readAddress(webview) : "";
  const steps = webview && readSteps(webview);
  const subject = { opened, app, webview, address, steps };
  return [
    ...createMenuItems(OPENED_APP, subject),
    ...createMenuItems(PIN, app),
    ...createMenuItems(OPENED_APP_END, subject),
  ];
}

/**
 * A name is looked up at each call, and one that isn't registered gives undefined, which ends in
 * an empty menu.
 */
const findApp = ({ app }: MenuContext): AppExtension | undefined =>
  typeof app === "string" ? getAppExt(app) : app;

function createAppItems(context: MenuContext): MaybeMenuEntry[] {
  const app = findApp(context);
  return app ? createMenuItems(APP, app) : [];
}

/**
 * Only for the navbar, where an app can be open without being the one that is shown.
 */
const OPEN: MenuRow<AppExtension> = {
  label: "ext.app.open",
  when: ({ name }) => !isCurrentOpenedApp(name),
  click: ({ name }) => openApp(name),
};

/**
 * An opened app gets the menu of its page between "open" and "about"; others get the plain app
 * menu, which also handles an unknown app.
 */
function createNavbarItems(context: MenuContext): MaybeMenuEntry[] {
  const app = findApp(context);
  const opened = app && getOpenedApp(app.name);
  if (!app || !opened) return createAppItems(context);
  return [
    ...createMenuItems([OPEN], app),
    ...createOpenedAppItems({ openedApp: opened }),
    ...createMenuItems([{}, ABOUT], app),
  ];
}

/**
 * This menu belongs to no extension, so its row gets null as the subject and ignores it.
 */
const createExtensionsItems = (): MaybeMenuEntry[] =>
  createMenuItems(
    [{ label: "ext.extensions.installDevExtension", click: () => installExtension(true) }],
    null,
  );

const MENUS = {
  "ext.extension": createExtensionItems,
  "ext.extensionsMenu": createExtensionsItems,
  "ext.app": createAppItems,
  "ext.openedApp": createOpenedAppItems,
  "ext.apps.navbar": createNavbarItems,
};

// Runs on import: the menus exist once this module is loaded, which index.ts does through its
// exports of canEnable and canSwitch.
for (const [name, create] of Object.entries(MENUS)) {
  addContextMenuCreator(name, create, { apiLevel: 6 });
}
