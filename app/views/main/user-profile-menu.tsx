/** The menu of the user's avatar. */
import type { MouseEvent } from "react";
import config from "@/config";
import { executeCommand } from "@/core/commander";
import {
  addContextMenuCreator,
  type ContextMenuItem,
  type MaybeMenuEntry,
  showContextMenu,
} from "@/core/context-menu";
import { endTransfers } from "@/core/files/file-rtc-actions";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import server, { logout } from "@/core/server";
import { createAuthorizedAddress } from "@/core/server/authorized-address";
import { VersionSupport } from "@/core/server/feature-versions";
import { perform } from "@/core/server/perform";
import ui from "@/core/ui";
import { getUpdaterStatus } from "@/core/updater";
import { showLanguageSwitchDialog } from "@/views/common/language-switch-dialog";
import MemberAvatar from "@/views/common/member-avatar";
import { showLate } from "@/views/common/show-late";
import StatusDot from "@/views/common/status-dot";

/**
 * In menu order. Each value is also part of an item id and a language key, and is sent to the
 * server as it stands.
 */
const STATUSES = ["online", "busy", "meeting", "away"] as const;

const drawName = ({ displayName, account }: User) => (
  <div className="title app-user-profile-menu-name">
    <strong>{displayName}</strong>
    <div className="muted small">{account}</div>
  </div>
);

/** Menu item with the user's name and avatar. */
const createProfileItem = (user: User): ContextMenuItem => ({
  id: "viewProfile",
  icon: <MemberAvatar memberID={user.id} size={30} className="item-left-icon" />,
  label: drawName(user),
  url: `krt://showMemberProfile/${user.id}`,
});

const createStatusItem = (user: User, status: (typeof STATUSES)[number]): ContextMenuItem => ({
  id: `switchStatus-${status}`,
  label: lang.string(`member.status.${status}`),
  icon: <StatusDot status={status} className="item-left-icon" />,
  checked: user.statusName === status,
  // Only sends the new status. The check mark depends on user.statusName, which is read when the
  // menu is built again.
  click: () => void perform(() => server.socket.changeUser({ status })),
});

/** Opens a page of the company's web application. Its URL contains the user's authorization. */
function openAvatarPage(user: User): void {
  // Created on each click, not when the menu is built.
  const url = createAuthorizedAddress(user, "user", "changeavatar");
  const options = { title: lang.string("usermenu.changeAvatar") };
  void perform(() => executeCommand("openUrlInDialog", url, options));
}

/**
 * Both conditions must hold; otherwise createItems leaves the entry out.
 */
const canChangeAvatar = (user: User): boolean =>
  user.backendType === "krm" && user.isVersionSupport(VersionSupport.tokenAuth);

async function logOut(): Promise<void> {
  // The transfers come first: if endTransfers resolves to a falsy value, the logout is cancelled
  // and the session goes on.
  if (await endTransfers()) await logout();
}

/**
 * Builds the entries for the user of the moment, so login type, status and update state are
 * current each time. A condition that fails puts false in place of its entry, which MaybeMenuEntry
 * allows; for an LDAP user, for example, this happens to "changePassword". Boolean() around
 * needUpdate makes sure that the value left there is really false.
 */
function createItems(): MaybeMenuEntry[] {
  const user = getCurrentUser();
  // Without a user the menu is empty, so everything below can rely on the record.
  if (!user) return [];
  return [
    createProfileItem(user),
    "divider",
    ...STATUSES.map((status) => createStatusItem(user, status)),
    "divider",
    canChangeAvatar(user) && {
      id: "changeAvatar",
      label: lang.string("usermenu.changeAvatar"),
      click: () => openAvatarPage(user),
    },
    !user.ldap && {
      id: "changePassword",
      label: lang.string("usermenu.changePassword"),
      // The import starts on click, so the dialog's module isn't requested just by opening the
      // menu. showLate gets the promise, as in the other dialog entries.
      click: () => showLate(import("@/views/common/user-change-password-dialog")),
    },
    {
      id: "switchLanguage",
      label: lang.string("common.switchLanguage"),
      click: () => void showLanguageSwitchDialog(),
    },
    {
      id: "setting",
      label: lang.string("usermenu.setting"),
      click: () => showLate(import("@/views/common/user-setting-dialog")),
    },
    config.ui["qrcode.login.enable"] &&
      user.hasAuthToken && {
        id: "mobileQr",
        label: lang.string("usermenu.login.qr"),
        // Needs both the setting and an auth token; a login with a plain password doesn't get this
        // entry.
        click: () => showLate(import("@/views/common/login-qrcode-dialog")),
      },
    "divider",
    {
      id: "about",
      label: lang.string("usermenu.about"),
      click: () => showLate(import("@/views/common/about-dialog")),
    },
    Boolean(getUpdaterStatus().needUpdate) && {
      id: "foundNewVersion",
      label: lang.string("update.foundNewVersion"),
      click: () => showLate(import("@/views/common/update-guide-dialog")),
    },
    "divider",
    {
      id: "logout",
      label: lang.string("usermenu.logout"),
      // Passes the local logOut, not the imported logout, which would skip endTransfers.
      click: () => void perform(logOut),
    },
    ui.canQuit && {
      id: "exit",
      label: lang.string("usermenu.exit"),
      click: () => void perform(() => ui.quit()),
    },
  ];
}

// Runs when this module is imported. Without the import, "profile.menu" has none of these entries,
// which is why the page test imports the module for this effect alone.
addContextMenuCreator("profile.menu", createItems, { apiLevel: 4 });

/**
 * Must be called directly in the click handler, because React only sets event.currentTarget while
 * it dispatches the event. That element, not the clicked child, is what the menu is positioned at.
 */
export default function showUserProfileMenu(event: MouseEvent<HTMLElement>): void {
  showContextMenu("profile.menu", {
    event: event.nativeEvent,
    options: {
      position: {
        triggerElement: event.currentTarget,
        direction: "below-left",
        offsetX: -45,
        offsetY: 5,
      },
      className: "app-user-profile-menu",
      style: { minWidth: 188 },
    },
  });
}
