import { type MouseEvent, memo } from "react";
import Avatar, { type AvatarProps } from "@/components/avatar";
import Icon from "@/components/icon";
import { chathistoryAPI } from "@/core/chathistory-api";
import { isMemberOffline, type MemberStatus } from "@/core/profile/member-status";
import { classes } from "@/utils/html-helper";
import ReloadedImage from "@/views/common/reloaded-image";
import StatusDot from "@/views/common/status-dot";

export interface MemberAvatarLook {
  className?: string | undefined;
  /** Class for the shape, for example "-rounded" for a square with rounded corners. */
  shape?: string;
  showStatusDot?: boolean;
  /** In pixels, for both width and height. */
  size?: number;
  grayOffline?: boolean;
  onClick?: (event: MouseEvent<HTMLElement>) => unknown;
  onContextMenu?: (event: MouseEvent<HTMLElement>) => unknown;
}

export interface MemberAvatarCommonProps extends MemberAvatarLook {
  status?: MemberStatus | null | undefined;
  displayName?: string | null | undefined;
  avatar?: string | null | undefined;
  /** Determines the color. The id of a member or a text such as an account. */
  code?: string | number | null | undefined;
}

const dotSize = (size: number): number => Math.floor(Math.min(20, 2 + size * 0.275));

type Content = Pick<AvatarProps, "image" | "icon" | "label">;

function contentOf({ avatar, displayName }: MemberAvatarCommonProps): Content {
  const address = chathistoryAPI.getMemberAvatar(avatar);
  if (address && /^(?:icon|mdi)-/.test(address)) return { icon: address };
  if (address) {
    const image = (
      <ReloadedImage key={address} src={address} alt="" className="-rounded-full">
        <Icon name="account" className="muted" />
      </ReloadedImage>
    );
    return { image };
  }
  const [letter] = displayName ?? "";
  return letter ? { label: letter.toUpperCase() } : { icon: "account" };
}

/** Picture of a person, or the first letter of their name on a colored background. */
function MemberAvatarCommon(props: MemberAvatarCommonProps) {
  const {
    className,
    shape = "-rounded-full",
    showStatusDot = false,
    size = 24,
    grayOffline = false,
    onClick,
    onContextMenu,
    status,
    displayName,
    avatar,
    code,
  } = props;
  const content = contentOf(props);
  const isGray = grayOffline && status != null && isMemberOffline(status);
  return (
    <Avatar
      {...content}
      size={size}
      className={classes("user-avatar", shape, className, {
        grayscale: isGray,
        "loading-holder": !avatar && !displayName,
      })}
      {...(!content.image && { skin: { code: code ?? "#000", textColor: "#fff" } })}
      {...(onClick && { onClick })}
      {...(onContextMenu && { onContextMenu })}
      badge={showStatusDot && <StatusDot status={status} size={dotSize(size)} />}
    />
  );
}

export default memo(MemberAvatarCommon);
