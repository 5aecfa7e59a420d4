import ProgressAvatar, { type ProgressAvatarProps } from "@/components/progress-avatar";
import type { FileData } from "@/core/files/file-data";
import { classes } from "@/utils/html-helper";
import mdiFileIcon from "@/utils/mdi-file-icon";

export interface FileIconProps extends ProgressAvatarProps {
  /** The file's own upload or download progress is shown by default. */
  file: Pick<FileData, "name"> & Partial<Pick<FileData, "networking">>;
}

const SMALL = 20;

/** Icon for the file type, with the progress of a transfer. */
export default function FileIcon({
  file,
  size = SMALL,
  className,
  progress = file.networking?.progress,
  ...rest
}: FileIconProps) {
  const icon = mdiFileIcon(file.name);
  const isSprite = icon.startsWith("sprite-");
  return (
    <ProgressAvatar
      {...rest}
      className={classes("file-icon", isSprite && icon.replace("sprite-file", "kind"), className)}
      size={size}
      icon={isSprite && size > SMALL ? `${icon}-large` : icon}
      progress={progress}
    />
  );
}
