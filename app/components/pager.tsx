import type { HTMLAttributes } from "react";
import { useLang } from "@/core/lang/lang-context";
import { classes } from "@/utils/html-helper";
import Button from "./button";

export interface PagerProps extends HTMLAttributes<HTMLDivElement> {
  /** Starts at 1. */
  page?: number;
  recTotal?: number;
  recPerPage?: number;
  pageTotal?: number;
  /** Number of records on this page, for the hint. */
  pageRecCount?: number;
  onPageChange?: ((page: number) => void) | undefined;
  /** "auto" shows the buttons if there are many pages. */
  showFirstLast?: boolean | "auto";
  hintClass?: string;
  /** Shows the first page on the right. */
  reversed?: boolean;
}

const MANY_PAGES = 5;

export default function Pager({
  page = 1,
  recTotal = 0,
  recPerPage = 20,
  pageTotal,
  pageRecCount = 0,
  onPageChange,
  showFirstLast = "auto",
  hintClass = "hint--bottom",
  reversed = false,
  className,
  ...rest
}: PagerProps) {
  const [lang] = useLang();
  const total = pageTotal || Math.ceil(recTotal / recPerPage);
  const hasEnds = typeof showFirstLast === "boolean" ? showFirstLast : total > MANY_PAGES;
  const firstRecord = (page - 1) * recPerPage;
  const range = `${firstRecord + 1} ~ ${Math.min(recTotal, firstRecord + pageRecCount)} / ${recTotal}`;

  const isFirst = page <= 1;
  const isLast = page >= total;
  const toStart = { isOff: isFirst, end: 1, next: page - 1 };
  const toEnd = { isOff: isLast, end: total, next: page + 1 };
  const [left, right] = reversed ? [toEnd, toStart] : [toStart, toEnd];

  const renderButton = (name: string, icon: string, target: number, disabled: boolean) => {
    const hint = lang.string(`pager.${name}`);
    return (
      <div className={hintClass} data-hint={hint}>
        <Button
          className="small"
          icon={icon}
          aria-label={hint}
          disabled={disabled}
          onClick={() => onPageChange?.(target)}
        />
      </div>
    );
  };
  return (
    <div {...rest} className={classes("pager -flex -items-center", className)}>
      {hasEnds && renderButton("first", "chevron-double-left", left.end, left.isOff)}
      {renderButton("prev", "chevron-left", left.next, left.isOff)}
      {recTotal !== 0 && (
        <div
          className={classes("pager-number", hintClass)}
          data-hint={pageRecCount ? range : undefined}
        >
          <strong>{reversed ? total - page + 1 : page}</strong> / <strong>{total}</strong>
        </div>
      )}
      {renderButton("next", "chevron-right", right.next, right.isOff)}
      {hasEnds && renderButton("last", "chevron-double-right", right.end, right.isOff)}
    </div>
  );
}
