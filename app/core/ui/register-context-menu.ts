/** Context menus of the login form and of members. */
import type { LayerCallback } from "@/components/display";
import config from "@/config";
import { executeCommand } from "@/core/commander";
import { addContextMenuCreator, type MaybeMenuEntry, type MenuContext } from "@/core/context-menu";
import { lang } from "@/core/lang";
import type { Member } from "@/core/profile/member";
import { perform } from "@/core/server/perform";
import platform from "@/platform";

/** Context of the settings menu in the login form. */
export interface LoginSettingContext {
  readonly ldap: boolean;
  readonly logging: boolean;
  readonly showServerInput: boolean;
  onLdapChange(ldap: boolean): unknown;
  onRequestShowServerInput(): unknown;
  showAbout?(): unknown;
}

declare module "@/core/context-menu" {
  interface MenuContext extends Partial<LoginSettingContext> {
    /** Additional parameters of the link or call. */
    params?: readonly unknown[];
  }
}

declare module "@/core/commander" {
  interface CommandMap {
    showMemberProfile: [member?: Member | number | string, callback?: LayerCallback];
  }
}

const isOpenAtLogin = (): unknown => platform.call(["ui", "isOpenAtLogin"]);

/** The system can ignore the change without an error, so the result is checked. */
async function toggleOpenAtLogin(): Promise<void> {
  const before = isOpenAtLogin();
  await platform.call("ui.setOpenAtLogin", !before);
  if (isOpenAtLogin() !== before) return;
  const options = { type: "danger", icon: "alert" };
  await executeCommand("showMessager", lang.string("login.openAtLogin.failure"), options);
}

function createLoginSettingItems(context: MenuContext): MaybeMenuEntry[] {
  const { ldap = false, logging = false, showServerInput, showAbout } = context;
  return [
    platform.has("ui.isOpenAtLogin") && {
      id: "open-at-login",
      label: lang.string("login.openAtLogin"),
      checked: Boolean(isOpenAtLogin()),
      click: () => void perform(toggleOpenAtLogin),
    },
    showServerInput === false && {
      id: "show-server-setting",
      label: lang.string("login.showServerSetting"),
      click: () => void context.onRequestShowServerInput?.(),
    },
    config.ui["login.ldap"] && {
      label: lang.string("login.ldap"),
      checked: ldap,
      disabled: logging,
      click: () => void context.onLdapChange?.(!ldap),
    },
    showAbout && { label: lang.string("common.about"), click: () => void showAbout() },
  ];
}

addContextMenuCreator("login.setting", createLoginSettingItems);

addContextMenuCreator(
  "member",
  ({ member }) => [
    {
      id: "member-profile",
      label: lang.string("member.profile.view"),
      click: () => void perform(() => executeCommand("showMemberProfile", member)),
    },
  ],
  { apiLevel: 5 },
);
