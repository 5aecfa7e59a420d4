/*
 * Shows files through GrowingList, which asks for rows by index and offers a button for more. By
 * default a row is a FileListItem, built from the shared look options, the file and the click
 * handler. Callers can adjust its properties with `itemProps` or replace the row with
 * `itemRender`. Properties that FileList doesn't know are passed to GrowingList.
 */
import type { MouseEvent, ReactNode } from "react";
import GrowingList, { type GrowingListProps } from "@/components/growing-list";
import Icon from "@/components/icon";
import config from "@/config";
import type { FileData } from "@/core/files/file-data";
import useLang from "@/views/common/use-lang";
import FileListItem, { type FileListItemProps, type FileLook } from "./file-list-item";

export interface FileListProps
  extends FileLook,
    Omit<GrowingListProps, "count" | "itemRender" | "loadMoreText"> {
  files: readonly FileData[];
  /** Replaces the default row. */
  itemRender?: (file: FileData, index: number, shownCount: number) => ReactNode;
  /** Overrides properties of all rows, or returns the properties of a row. */
  itemProps?:
    | Partial<FileListItemProps>
    | ((
        file: FileData,
        props: FileListItemProps,
        index: number,
        shownCount: number,
      ) => FileListItemProps);
  onClickItem?: (file: FileData, event: MouseEvent<HTMLElement>) => unknown;
}

/**
 * A missing or unreadable setting becomes NaN, and both NaN and 0 fall back to 20.
 */
export const START_PAGE_SIZE = Number(config.ui["page.start.size"]) || 20;
const MORE_PAGE_SIZE = Number(config.ui["page.more.size"]) || 20;

/** List of files, shown page by page. */
export default function FileList({
  files,
  startPageSize = START_PAGE_SIZE,
  morePageSize = MORE_PAGE_SIZE,
  itemRender,
  itemProps,
  onClickItem,
  showIcon,
  iconSize,
  showDate,
  showSender,
  multiLines,
  divider,
  compact,
  actions,
  infos,
  onRequestPreview,
  canPreview,
  canViewMessageContext,
  canViewMessage,
  ...rest
}: FileListProps) {
  const [lang] = useLang();
  // Options that the caller left out stay undefined here, so the defaults of FileListItem apply.
  const look: FileLook = {
    ...{ showIcon, iconSize, showDate, showSender, multiLines, divider, compact, actions, infos },
    ...{ onRequestPreview, canPreview, canViewMessageContext, canViewMessage },
  };
  const renderFile = (index: number, shownCount: number): ReactNode => {
    const file = files[index];
    if (!file) return null;
    // A custom row gets only the file and the two numbers. The look options, `itemProps` and
    // `onClickItem` have no effect on it.
    if (itemRender) return itemRender(file, index, shownCount);
    const props = {
      ...look,
      file,
      "data-file": file.gid,
      ...(onClickItem && {
        onClick: (event: MouseEvent<HTMLElement>) => void onClickItem(file, event),
      }),
    };
    // The result of a function is used as it is, so it has to include the `props` it was given if
    // they should be kept. An object is merged over them instead, and its `onClick` would replace
    // the one made from `onClickItem`.
    const given =
      typeof itemProps === "function"
        ? itemProps(file, props, index, shownCount)
        : { ...props, ...itemProps };
    // Files without a messageID are identified by their gid. The key must be unique within the
    // list, or React would mix up rows.
    return <FileListItem key={file.messageID ?? file.gid} {...given} />;
  };
  return (
    <GrowingList
      {...rest}
      count={files.length}
      startPageSize={startPageSize}
      morePageSize={morePageSize}
      itemRender={renderFile}
      loadMoreText={({ totalCount, loadedCount }) => (
        <>
          <Icon name="chevron-double-down" className="-inline-block" />{" "}
          {lang.format("common.clickShowMoreFormat", totalCount - loadedCount)}
        </>
      )}
    />
  );
}
