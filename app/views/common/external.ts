/** Common views that are available to extensions. */
import * as AboutDialog from "./about-dialog";
import About from "./about-dialog/about";
import BuildInfo from "./about-dialog/build-info";
import * as EmojiPopover from "./emoji-popover";
import * as HotkeySettingDialog from "./hotkey-setting-dialog";
import MemberList from "./member-list";
import MemberListItem from "./member-list-item";
import MemberProfile from "./member-profile";
import * as MemberProfileDialog from "./member-profile-dialog";
import Routes from "./routes";
import * as SelectDialog from "./select-dialog";
import SelectPanel from "./select-dialog/select-panel";
import SelectPanelWithActions from "./select-dialog/select-panel-with-actions";
import StatusDot from "./status-dot";
import * as UserChangePasswordDialog from "./user-change-password-dialog";
import UserListItem from "./user-list-item";
import * as UserProfileDialog from "./user-profile-dialog";
import * as UserSettingDialog from "./user-setting-dialog";
import UserSetting from "./user-setting-dialog/user-setting";

export default {
  AboutDialog,
  MemberProfileDialog,
  About,
  MemberProfile,
  BuildInfo,
  Routes,
  StatusDot,
  EmojiPopover,
  UserChangePasswordDialog,
  UserListItem,
  UserProfileDialog,
  HotkeySettingDialog,
  UserSettingDialog,
  MemberListItem,
  UserSetting,
  MemberList,
  SelectPanel,
  SelectPanelWithActions,
  SelectDialog,
};
