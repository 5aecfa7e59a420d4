/**
 * The main process already shows these menus in every window, so the page's functions do nothing.
 */
const leaveToMainProcess = (..._request: readonly unknown[]): void => {};

export const contextmenu = {
  setLangObj: leaveToMainProcess,
  /** Returns the menu's items, including the default labels of roles. */
  createContextMenu: shellAPI.menuBuildFromTemplate,
  popupContextMenu: leaveToMainProcess,
  showInputContextMenu: leaveToMainProcess,
  showSelectionContextMenu: leaveToMainProcess,
};

export const webview = { initWebview: leaveToMainProcess };
