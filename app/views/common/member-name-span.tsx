import { createElement, type HTMLAttributes, memo } from "react";
import { classes } from "@/utils/html-helper";
import useMemberName from "./use-member/use-member-name";

export interface MemberNameSpanProps extends HTMLAttributes<HTMLElement> {
  memberID: number;
  /** Render nothing until the name is known. */
  hideOnLoading?: boolean;
  type?: string;
}

function MemberNameSpan({
  memberID,
  className,
  children,
  hideOnLoading = false,
  type = "span",
  ...rest
}: MemberNameSpanProps) {
  const name = useMemberName(memberID);
  if (!name && hideOnLoading) return null;
  const holder = "-inline-block loading-holder -relative loading-holder-line";
  const props = { ...rest, className: classes(className, { [holder]: !name }) };
  return createElement(type, props, name, children);
}

export default memo(MemberNameSpan);
