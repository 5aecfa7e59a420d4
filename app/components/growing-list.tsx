import {
  Fragment,
  type HTMLAttributes,
  isValidElement,
  type ReactElement,
  type ReactNode,
  useMemo,
  useState,
} from "react";
import { useLang } from "@/core/lang/lang-context";
import { classes } from "@/utils/html-helper";
import { formatString } from "@/utils/string-helper";
import { growingRows } from "./growing-rows";
import Icon from "./icon";
import { pressable } from "./pressable";

export interface LoadProgress {
  readonly morePageSize: number;
  readonly loadedCount: number;
  readonly totalCount: number;
  readonly nextCount: number;
}

export interface GrowingListProps extends HTMLAttributes<HTMLDivElement> {
  count: number;
  itemRender: (index: number, shownCount: number) => ReactNode;
  startPageSize?: number;
  morePageSize?: number;
  /**
   * Text of the link. Can contain placeholders such as "{loadedCount}"; an empty text hides the
   * link.
   */
  loadMoreText?: string | ReactElement | ((progress: LoadProgress) => ReactNode);
}

function renderLoadMore(text: GrowingListProps["loadMoreText"], progress: LoadProgress): ReactNode {
  if (text === undefined) return <Icon name="chevron-double-down" />;
  if (typeof text === "function") return text(progress);
  return isValidElement(text) ? text : formatString(text, progress);
}

/** A long list that shows its first rows and loads more on request. */
export default function GrowingList(props: GrowingListProps) {
  const {
    count,
    itemRender,
    startPageSize = 20,
    morePageSize = 20,
    loadMoreText,
    className,
    ...rest
  } = props;
  const [lang] = useLang();
  const [added, setAdded] = useState(0);
  const shown = Math.min(count, startPageSize + added);
  // `props` stays the same object if only the number of rows changes, so that existing rows aren't
  // rendered again. Renderers that use that number render all rows.
  const rows = useMemo(() => {
    const draw = (index: number, shownCount: number) => {
      const row = props.itemRender(index, shownCount);
      // Rows with a key keep their elements when others are added before them.
      const key = isValidElement(row) ? row.key : null;
      return <Fragment key={key ?? index}>{row}</Fragment>;
    };
    if (props.itemRender.length < 2) return growingRows((index) => draw(index, 0));
    return (total: number) => Array.from({ length: total }, (_, index) => draw(index, total));
  }, [props]);
  const progress = {
    morePageSize,
    loadedCount: shown,
    totalCount: count,
    nextCount: Math.min(morePageSize, count - shown),
  };
  const text = shown < count ? renderLoadMore(loadMoreText, progress) : null;
  const more = {
    className: "growing-list-load-more",
    "aria-label": loadMoreText === undefined ? lang.string("common.loadMore") : undefined,
    onClick: () => setAdded(added + progress.nextCount),
  };
  return (
    <div {...rest} className={classes("growing-list", className)}>
      {rows(shown)}
      {text ? (
        <a {...more} {...pressable(more, "button")}>
          {text}
        </a>
      ) : null}
    </div>
  );
}
