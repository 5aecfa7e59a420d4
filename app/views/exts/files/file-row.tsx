import { memo, useEffect } from "react";
import useForceUpdate from "@/components/hooks/use-force-update";
import type { FileData } from "@/core/files/file-data";
import { filesStore } from "@/core/files/files-store";
import FileListItem from "@/views/files/file-list-item";

/** Renders itself again during a transfer, so that the list doesn't have to. */
function FileRow({ file }: { file: FileData }) {
  const { forceUpdate } = useForceUpdate();
  const { gid } = file;
  useEffect(() => {
    const id = filesStore.subscribe(gid, forceUpdate);
    return () => {
      filesStore.unsubscribe(id);
    };
  }, [gid, forceUpdate]);
  return <FileListItem file={file} data-file={gid} divider showDate showSender canViewMessage />;
}

export default memo(FileRow);
