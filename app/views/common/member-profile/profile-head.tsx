import Icon from "@/components/icon";
import { executeCommandWithContext } from "@/core/commander";
import { getMemberAvatar } from "@/core/members/member-helper";
import type { Member } from "@/core/profile/member";
import { perform } from "@/core/server/perform";
import MemberAvatar from "@/views/common/member-avatar";
import useLang from "@/views/common/use-lang";
import "./member-profile.css";

export interface ProfileHeadProps {
  member: Member;
  /** Size of the avatar in pixels. */
  avatarSize: number;
  showStatusDot?: boolean;
}

/** Returns null for members whose avatar is an icon or a letter. */
function findPicture(member: Member): string | null {
  const address = getMemberAvatar(member);
  return address && !/^(?:icon|mdi)-/.test(address) ? address : null;
}

function Picture({ member, avatarSize, showStatusDot = false }: ProfileHeadProps) {
  const [lang] = useLang();
  const address = findPicture(member);
  const avatar = (
    <MemberAvatar memberID={member.id} size={avatarSize} showStatusDot={showStatusDot} />
  );
  if (!address) return avatar;
  // The URL is untrusted, because members can set it themselves.
  const view = () =>
    void perform(() => executeCommandWithContext("viewMedia", { fromContent: true }, address));
  return (
    <button type="button" aria-label={lang.string("menu.image.view")} onClick={view}>
      {avatar}
    </button>
  );
}

/** Avatar, name and account of a member. */
export default function ProfileHead(props: ProfileHeadProps) {
  const { displayName, account, gender } = props.member;
  return (
    <div className="app-profile-head">
      <Picture {...props} />
      {displayName ? (
        <div className="user-selectable">
          <strong>
            {displayName}
            {(gender === "f" || gender === "m") && <Icon name={`sprite-gender-${gender}`} />}
          </strong>
          <div className="muted">@{account}</div>
        </div>
      ) : (
        <div>
          <div className="loading-holder-line" />
          <div className="loading-holder-line" />
        </div>
      )}
    </div>
  );
}
