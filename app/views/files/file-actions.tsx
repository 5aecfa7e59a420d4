import Button from "@/components/button";
import { chathistoryAPI } from "@/core/chathistory-api";
import { formatContextMenuItems } from "@/core/context-menu/items";
import type { FileData } from "@/core/files/file-data";
import type { FileMenuOptions } from "@/core/files/file-menus";
import { classes } from "@/utils/html-helper";

export interface FileActionsProps extends FileMenuOptions {
  file: FileData;
  className?: string;
}

/** What can be done with a file, as buttons. */
export default function FileActions({ file, className, ...options }: FileActionsProps) {
  const items = formatContextMenuItems(chathistoryAPI.getFileMenuItems(file, options));
  if (items.length === 0) return null;
  return (
    <div className={classes("app-file-actions", className)}>
      {items.map((item, index) => (
        <Button
          key={item.id}
          className="small"
          icon={item.icon}
          title={String(item.label)}
          disabled={item.disabled ?? false}
          onClick={(event) => item.click?.(item, index, event)}
        />
      ))}
    </div>
  );
}
