/*
 * Draws a file as a row with an optional icon, a title, details and optional action buttons. The
 * options for the look become class names or are passed to FileIcon and FileInfos, and those for
 * the menu go to FileActions. Remaining HTML attributes land on the outer element, whose click
 * handler is also given to the title.
 */
import type { HTMLAttributes } from "react";
import { pressable } from "@/components/pressable";
import type { FileData } from "@/core/files/file-data";
import type { FileMenuOptions } from "@/core/files/file-menus";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import FileActions from "./file-actions";
import FileIcon from "./file-icon";
import FileInfos, { DEFAULT_INFOS, type FileInfoType } from "./file-infos";
import "./files.css";
import { withoutTurningMarks } from "@/utils/string-helper";

/** Options for showing a file in a list. */
export interface FileLook extends FileMenuOptions {
  showIcon?: boolean;
  iconSize?: number;
  showDate?: boolean;
  showSender?: boolean;
  multiLines?: boolean;
  divider?: boolean;
  /**
   * Also lowers the default icon size from 30 to 20. An explicit `iconSize` takes precedence.
   */
  compact?: boolean;
  /** False hides the buttons. */
  actions?: boolean;
  /**
   * The details appear in this order.
   */
  infos?: readonly FileInfoType[];
}

export interface FileListItemProps extends FileLook, HTMLAttributes<HTMLDivElement> {
  file: FileData;
}

/**
 * Defaults are evaluated from left to right, so `compact` has to stand before `iconSize`, which
 * uses it. They also replace undefined values, which lets callers pass on options that were never
 * set. The menu options are taken out here so that they don't end up as attributes of the outer
 * element.
 */
export default function FileListItem({
  file,
  className,
  showIcon = true,
  compact = false,
  iconSize = compact ? 20 : 30,
  showDate = false,
  showSender = false,
  multiLines = false,
  divider = false,
  actions = true,
  infos = DEFAULT_INFOS,
  onRequestPreview,
  canPreview = true,
  canViewMessageContext = false,
  canViewMessage = false,
  ...rest
}: FileListItemProps) {
  const [lang] = useLang();
  const { editable, cachePath } = file;
  const name = withoutTurningMarks(file.name);
  // `onRequestPreview` is handed on only if it is set. FileActions passes its props on as menu
  // options, and these then lack the key instead of holding undefined.
  return (
    <div
      {...rest}
      className={classes("app-file-list-item", className, {
        compact,
        divider,
        editable,
        "multi-lines": multiLines,
        "has-cache": Boolean(cachePath),
      })}
    >
      {showIcon && <FileIcon file={file} size={iconSize} />}
      <div className="content">
        {/* Only the title is focusable, because the row contains other buttons. */}
        <div className="title" title={name} {...pressable({ onClick: rest.onClick }, "button")}>
          {editable && <span className="label primary">{lang.string("file.collabora.abbr")}</span>}
          {name}
        </div>
        <FileInfos file={file} infos={infos} showDate={showDate} showSender={showSender} />
      </div>
      {actions && (
        <FileActions
          file={file}
          canPreview={canPreview}
          canViewMessage={canViewMessage}
          canViewMessageContext={canViewMessageContext}
          {...(onRequestPreview && { onRequestPreview })}
        />
      )}
    </div>
  );
}
