/*
 * Shows one answer: its count above a scrolling box with the rows, and a note when there are more
 * files than the list may hold. Files that arrive above the reader don't move the rows in view; a
 * button counts them and leads to the top. SteadyBox, the button and the check for the top share
 * one ref to the box. The menu and key handlers sit on the list and find their row or button from
 * the event's target.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import { showContextMenu } from "@/core/context-menu";
import { filesStore } from "@/core/files/files-store";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import FileList, { START_PAGE_SIZE } from "@/views/files/file-list";
import FileRow from "./file-row";
import SteadyBox from "./steady-box";
import { type FilesAnswer, LIMIT } from "./use-found-files";

/**
 * A click beside the rows, or on one whose file the store doesn't return, keeps the browser's own
 * menu.
 */
function showMenu(event: MouseEvent<HTMLElement>): void {
  const row = event.target instanceof Element && event.target.closest<HTMLElement>("[data-file]");
  const file = row && filesStore.getFile(row.dataset.file ?? "");
  if (!file) return;
  event.preventDefault();
  showContextMenu("file", { event, file, canViewMessage: true });
}

/** The arrow keys lead to the same button of the next file. */
function moveToNextFile(event: KeyboardEvent<HTMLElement>): void {
  const { title } = event.target as HTMLElement;
  // The title tells which button of a row has the focus. It can contain quotes, so it is escaped
  // for the selector.
  if (title) moveBetween(`.app-file-actions > [title="${CSS.escape(title)}"]`)(event);
}

/** The files that answer a question, and their number. */
export default function FoundList({ answer }: { answer: FilesAnswer }) {
  const [lang] = useLang();
  const { files, count, isComplete, addedCount } = answer;
  const box = useRef<HTMLDivElement>(null);
  /** Value of `addedCount` when the list was last at its top. */
  const [seenCount, setSeenCount] = useState(0);
  // With addedCount 3 and seenCount 0 the button says +3; at offset 0 both are 3 and it goes away.
  // The layout effect runs after SteadyBox has corrected the offset, because children are updated
  // first, so files that push the reader away from the top still count as unseen.
  const lookAtTop = useCallback(() => {
    if (!box.current?.scrollTop) setSeenCount(addedCount);
  }, [addedCount]);
  // A short list doesn't scroll.
  useLayoutEffect(lookAtTop, [lookAtTop]);
  return (
    <>
      <div className="app-files-count">
        {isComplete ? (
          lang.format("ext.files.findCount.format", count)
        ) : (
          <span className="app-files-late">
            <Icon name="loading" className="spin" /> {lang.string("common.loading")}
          </span>
        )}
        {addedCount > seenCount && (
          <Button
            className="small plain"
            icon="arrow-up"
            label={`+${addedCount - seenCount}`}
            title={lang.string("chat.toolbar.scrollToTop")}
            onClick={() => box.current?.scrollTo({ top: 0 })}
          />
        )}
      </div>
      <SteadyBox
        box={box}
        rows="[data-file]"
        className="app-files-list scrollbar-hover"
        onScroll={lookAtTop}
      >
        <FileList
          files={files}
          startPageSize={START_PAGE_SIZE + addedCount}
          itemRender={(file) => <FileRow key={file.messageID ?? file.gid} file={file} />}
          onContextMenu={showMenu}
          onKeyDown={moveToNextFile}
        />
        {isComplete && count > LIMIT && (
          <div className="app-files-rest">
            {lang.format("ext.files.findToMany.format", count, LIMIT, count - LIMIT)}
          </div>
        )}
      </SteadyBox>
    </>
  );
}
