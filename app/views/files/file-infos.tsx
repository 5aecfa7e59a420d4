/*
 * Builds the line of details for a file. INFOS maps each type of detail to a function that returns
 * its content, or null if there is nothing to tell. The allowed type names are derived from its
 * keys, so a new entry can be requested at once. FileInfos collects the requested types, calls
 * their functions in order and skips empty results.
 */
import type { ReactNode } from "react";
import Icon from "@/components/icon";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { FileData } from "@/core/files/file-data";
import { classes } from "@/utils/html-helper";
import { formatBytes } from "@/utils/string-helper";
import MemberNameSpan from "@/views/common/member-name-span";
import useToday from "@/views/common/use-today";

/** Maximum length for error messages that are shown as text. Longer ones are shown as a tooltip. */
const SHORT = 6;

const drawError = (file: FileData): ReactNode => {
  const text = chathistoryAPI.getFileNetworkErrorMessage(file);
  if (!text) return null;
  if (text.length < SHORT) return text;
  return <Icon name="alert" className="text-danger" title={text} aria-label={text} role="img" />;
};

const INFOS = {
  size({ networking, size }: FileData): ReactNode {
    if (!networking.isInProgress) return formatBytes(size);
    // Limited to the file size, so the first number can't exceed the second: with a size of 10 and
    // 12 loaded bytes, both are based on 10.
    const loaded = formatBytes(Math.min(size, Number(networking.loaded)));
    return (
      <>
        <span className="text-primary">{loaded}</span> / {formatBytes(size)}
      </>
    );
  },
  // Rounded down, so 99.9 is shown as 99% and not as a finished transfer.
  progress: ({ networking }: FileData): ReactNode =>
    networking.isInProgress ? `${Math.floor(networking.progress)}%` : null,
  error: drawError,
  sender: ({ senderId }: FileData): ReactNode =>
    senderId ? (
      <a href={`@#${senderId}`}>
        <MemberNameSpan memberID={senderId} />
      </a>
    ) : null,
  // A missing time or 0 gives no date.
  date: ({ time }: FileData): ReactNode =>
    time ? chathistoryAPI.Lang.getShortTextOfDate(time) : null,
} as const;

export type FileInfoType = keyof typeof INFOS;

export interface FileInfosProps {
  file: FileData;
  infos?: readonly FileInfoType[];
  showDate?: boolean;
  showSender?: boolean;
  className?: string;
}

export const DEFAULT_INFOS: readonly FileInfoType[] = ["size", "progress", "error"];

/** Details below the name of a file. */
export default function FileInfos({
  file,
  infos = DEFAULT_INFOS,
  showDate = false,
  showSender = false,
  className,
}: FileInfosProps) {
  useToday();
  // A set keeps the order of insertion and drops duplicates. If `infos` is "sender", "size" and
  // `showSender` is set, the sender still comes first and appears once. Otherwise sender and date
  // are added at the end.
  const shown = new Set(infos);
  if (showSender) shown.add("sender");
  if (showDate) shown.add("date");
  return (
    <div className={classes("infos", className)}>
      {[...shown].map((type) => {
        const info = INFOS[type](file);
        return (
          info && (
            <span key={type} data-type={type}>
              {info}
            </span>
          )
        );
      })}
    </div>
  );
}
