import { asks } from "./channels";

/** Calls to the main process that are specific to this application. */
export const tavoAPI = {
  quit: asks("tavo:quit"),
  changeLang: asks("tavo:changeLang"),
  setTrayTooltip: asks("tavo:setTrayTooltip"),
  setTrayTitle: asks("tavo:setTrayTitle"),
  flashTray: asks("tavo:flashTray"),
  setTrayToGray: asks("tavo:setTrayToGray"),
  hasTray: asks("tavo:hasTray"),
  closeWindow: asks("tavo:closeWindow"),
  handleMainWinUIReady: asks("tavo:handleMainWinUIReady"),
  takeScreenshot: asks("tavo:takeScreenshot"),
  getDesktopSources: asks("jitsi-screen-sharing-get-sources"),
};
