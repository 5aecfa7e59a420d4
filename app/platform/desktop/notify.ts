/** Notifications, sounds, the tray icon and the badge. */
import { showNotification } from "@/platform/common/notification";
import { sound } from "@/platform/common/sound";
import { ui } from "./ui";

const setBadgeLabel = (label: string | false): Promise<void> => ui.setBadgeLabel(label || "");

async function updateTrayIcon(tooltip: string, flash = false, title = ""): Promise<void> {
  await Promise.all([ui.setTrayTooltip(tooltip), ui.flashTrayIcon(flash), ui.setTrayTitle(title)]);
}

export const notify = {
  requestAttention: ui.requestAttention,
  setBadgeLabel,
  updateTrayIcon,
  showNotification,
  playSound: sound.play,
};
