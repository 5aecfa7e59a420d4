import type { MouseEvent } from "react";
import Icon from "@/components/icon";
import { showContextMenu } from "@/core/context-menu";
import useLang from "@/views/common/use-lang";
import MemberNameSpan from "./member-name-span";

type Click = (event: MouseEvent<HTMLElement>) => unknown;

export interface MemberNameTagProps {
  memberID: number;
  showIcon?: boolean;
  icon?: string;
  iconClick?: Click;
  /** By default, shows the member's profile. */
  memberClick?: Click;
}

/** Name of a member as a tag with an action button. */
export default function MemberNameTag({
  memberID,
  showIcon = true,
  icon = "mdi-close",
  iconClick,
  memberClick = (event) =>
    showContextMenu("member.profile", { event, params: [String(memberID), false, true] }),
}: MemberNameTagProps) {
  const [lang] = useLang();
  return (
    <span className="app-member-name-tag label -rounded-full">
      <button type="button" onClick={memberClick}>
        <MemberNameSpan memberID={memberID} />
      </button>
      {showIcon && (
        <button type="button" aria-label={lang.string("common.delete")} onClick={iconClick}>
          <Icon name={icon} />
        </button>
      )}
    </span>
  );
}
