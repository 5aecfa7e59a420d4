/*
 * Turns the menu items that chathistoryAPI returns for a file into small buttons. All props except
 * the file and the class name are handed on as menu options. Without any items nothing is drawn,
 * not even the empty container.
 */
import Button from "@/components/button";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { FileData } from "@/core/files/file-data";
import type { FileMenuOptions } from "@/core/files/file-menus";
import { classes } from "@/utils/html-helper";

export interface FileActionsProps extends FileMenuOptions {
  file: FileData;
  className?: string;
}

export default function FileActions({ file, className, ...options }: FileActionsProps) {
  const actions = chathistoryAPI.getFileMenuItems(file, options);
  if (actions.length === 0) return null;
  return (
    <div className={classes("app-file-actions", className)}>
      {actions.map(({ key, ...action }) => (
        <Button key={key} className="small" {...action} />
      ))}
    </div>
  );
}
