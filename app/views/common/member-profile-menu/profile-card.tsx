import { memo } from "react";
import Button from "@/components/button";
import { createJitsiConference } from "@/core/conference/conference-api";
import { canUseConference } from "@/core/conference/conference-helper";
import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { openChatToWrite } from "@/core/im/send-box-bridge";
import { type Lang, lang as texts } from "@/core/lang";
import { getCurrentUser, isCurrentUser } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { perform } from "@/core/server/perform";
import platform from "@/platform";
import MemberDeptName from "@/views/common/member-dept-name";
import ProfileFacts from "@/views/common/member-profile/profile-facts";
import ProfileHead from "@/views/common/member-profile/profile-head";
import MemberRoleName from "@/views/common/member-role-name";
import { showLate } from "@/views/common/show-late";
import StatusDot from "@/views/common/status-dot";
import useLang from "@/views/common/use-lang";
import useMember from "@/views/common/use-member";
import useMemberStatus from "@/views/common/use-member/use-member-status";
import "./profile-card.css";

export interface MemberProfileMenuProps {
  memberID: number;
  showMentionBtn?: boolean;
  disableButton?: boolean;
}

const AVATAR_SIZE = 40;

function call(cgid: string, id: number): void {
  const subject = texts.format(
    "conference.defaultOne2OneTopic",
    getCurrentUser()?.displayName ?? "",
  );
  void perform(() => createJitsiConference({ cgid, invitee: [id], subject }));
}

function createButtons({ id, gender, isDeleted }: Member, offersMention: boolean, lang: Lang) {
  const gid = getOne2OneChatGid(id);
  const isMe = isCurrentUser(id);
  return [
    isMe && (
      <Button
        key="edit"
        data-dismiss
        label={lang.string("member.profile.editUserInfo")}
        onClick={() => showLate(import("@/views/common/user-edit-info-dialog"), id)}
      />
    ),
    !isDeleted && (
      <Button
        key="chat"
        className="primary"
        data-dismiss
        label={lang.string("member.profile.sendMessage")}
        onClick={() => openChatToWrite(gid, { menu: "recents" })}
      />
    ),
    !isMe && !isDeleted && canUseConference(gid) && (
      <Button
        key="conference"
        data-dismiss
        label={lang.string("conference.create")}
        onClick={() => call(gid, id)}
      />
    ),
    offersMention && (
      <Button
        key="mention"
        data-dismiss
        label={lang.string(`chat.atHim.${gender}`, lang.string("chat.atHim"))}
        url={`krt://mentionMemberInSendbox/${id}`}
      />
    ),
  ].filter(Boolean);
}

/** Profile card with status, contact data and actions. */
function MemberProfileMenu({
  memberID,
  showMentionBtn = false,
  disableButton = false,
}: MemberProfileMenuProps) {
  const [lang] = useLang();
  const [member] = useMember(memberID);
  const status = useMemberStatus(memberID);
  const { displayName, dept, role, email, mobile, phone, weixin, qq, address } = member;
  // The member of a link may not exist.
  const isKnown = displayName !== "";
  const buttons = isKnown && !disableButton ? createButtons(member, showMentionBtn, lang) : [];
  return (
    <div className="app-member-profile-menu">
      <ProfileHead member={member} avatarSize={AVATAR_SIZE} />
      <ProfileFacts
        facts={[
          [
            lang.string("member.status"),
            <StatusDot key="status" status={status} size={10} label />,
          ],
          [lang.string("member.dept.short"), dept && <MemberDeptName id={dept} />],
          [lang.string("member.role"), role && <MemberRoleName role={role} />],
          [lang.string("member.profile.email"), email],
          [lang.string("member.profile.mobile"), mobile],
          [lang.string("member.profile.phone"), phone],
          [lang.string("member.profile.weixin"), weixin],
          ["QQ", qq],
          [lang.string("member.profile.address"), address],
        ]}
      />
      {buttons.length > 0 && <footer>{platform.env.isOSX ? buttons.reverse() : buttons}</footer>}
    </div>
  );
}

export default memo(MemberProfileMenu);
