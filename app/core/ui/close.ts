/** Handles closing the main window: hides it, quits or asks the user. */
import { waitDBNotBusy } from "@/core/db/busy-counter";
import { saveWaitingRows } from "@/core/db/write-queue";
import type { Stop } from "@/core/events";
import { lang } from "@/core/lang";
import { getAllUserConfig, getCurrentUser, isUserOnline } from "@/core/profile";
import { logout } from "@/core/server";
import platform from "@/platform";
import { delay } from "@/utils/delay";
import { type CloseReason, decideClose } from "./close-decision";

/** Time for the logout request to reach the server. */
const GOODBYE_TIME = 2000;

function askWhatToDo(): void {
  platform
    .call("ui.showQuitConfirmDialog", {
      message: lang.string("dialog.appClose.title"),
      rememberText: lang.string("dialog.appClose.rememberOption"),
      buttons: [
        lang.string("dialog.appClose.minimizeMainWindow"),
        lang.string("dialog.appClose.quitApp"),
        lang.string("dialog.appClose.cancelAction"),
      ],
      async callback(choice, remember) {
        const settings = getAllUserConfig();
        if (remember && choice && settings) settings.appCloseOption = choice;
        if (choice !== "minimize") return choice;
        await platform.call("ui.putWindowAway");
        return "";
      },
    })
    .catch((error) => console.error("The dialog before closing the window has failed.", error));
}

function getCloseOption(): string | null {
  const user = getCurrentUser();
  return user && !user.isUnverified ? user.config.appCloseOption : null;
}

/** Returns false to keep the window open. */
function handleCloseRequest(reason: CloseReason): false | undefined {
  const canAsk = platform.has("ui.showQuitConfirmDialog");
  const decision = decideClose({ reason, option: getCloseOption(), canAsk });
  if (decision === "close") return undefined;
  if (decision === "ask") askWhatToDo();
  else platform.call("ui.putWindowAway").catch(console.error);
  return false;
}

function saveUser(): void {
  const user = getCurrentUser();
  // Other accounts were only tried in the login form, or are now used in another window.
  if (user?.isVerified) user.saveNow();
}

/** The window is already hidden and closes when the promise resolves. */
async function finishSession(): Promise<void> {
  saveUser();
  await saveWaitingRows();
  await waitDBNotBusy();
  if (!isUserOnline()) return;
  await logout();
  await delay(GOODBYE_TIME);
}

export function startClosing(): Stop {
  platform.call("ui.setWindowRequestCloseHandler", handleCloseRequest);
  platform.call("ui.setWindowBeforeCloseHandler", finishSession);
  // Reloads don't call the close handlers.
  window.addEventListener("pagehide", saveUser);
  return () => {
    window.removeEventListener("pagehide", saveUser);
    platform.call("ui.setWindowBeforeCloseHandler");
    platform.call("ui.setWindowRequestCloseHandler");
  };
}
