/**
 * Menus for input fields, selected text and embedded pages, as a page may ask for them. The main
 * process shows these menus in every window by itself: a second one must not follow.
 */
const leaveToMainProcess = (..._request: readonly unknown[]): void => {};

export const contextmenu = {
  setLangObj: leaveToMainProcess,
  /** The items as they would be shown, with the labels that their roles bring along. */
  createContextMenu: shellAPI.menuBuildFromTemplate,
  popupContextMenu: leaveToMainProcess,
  showInputContextMenu: leaveToMainProcess,
  showSelectionContextMenu: leaveToMainProcess,
};

export const webview = { initWebview: leaveToMainProcess };
