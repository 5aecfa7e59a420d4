import {
  type KeyboardEvent,
  type MouseEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import { showMessager } from "@/components/messager";
import SearchControl from "@/components/search-control";
import Spinner from "@/components/spinner";
import { showContextMenu } from "@/core/context-menu";
import { filesStore } from "@/core/files/files-store";
import type { FilesQuestion } from "@/core/im/saved-files";
import { classes } from "@/utils/html-helper";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import FilterHeader from "@/views/exts/filter-header";
import useIsShown from "@/views/exts/use-is-shown";
import FileList, { START_PAGE_SIZE } from "@/views/files/file-list";
import FileRow from "./file-row";
import useFoundFiles, { LIMIT } from "./use-found-files";
import useSteadyRows from "./use-steady-rows";
import "./files.css";

export interface AppFilesProps {
  /** The opened app. Keeps the selected type for the next time that the view is created. */
  app: { params?: Readonly<Record<string, unknown>> | undefined };
  className?: string;
}

const SEARCH_DELAY = 1000;

const TABS = [
  ["", "ext.files.all"],
  ["doc", "ext.files.docs"],
  ["image", "ext.files.images"],
  ["program", "ext.files.programs"],
  ["other", "ext.files.others"],
] as const;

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
  if (title) moveBetween(`.app-file-actions > [title="${CSS.escape(title)}"]`)(event);
}

/** The files of all chats. */
export default function AppFiles({ app, className }: AppFilesProps) {
  const [lang] = useLang();
  const view = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  const [question, setQuestion] = useState<FilesQuestion>(() => ({
    search: "",
    type: String(app.params?.type ?? ""),
  }));
  const [remember, restore] = useSteadyRows(box, "[data-file]");
  const { answer, error, retry } = useFoundFiles(question, useIsShown(view), remember);
  const { files = [], count = 0, isComplete = false, addedCount = 0 } = answer ?? {};
  /** Value of `addedCount` when the list was last at its top. */
  const [seenCount, setSeenCount] = useState(0);
  const unseenCount = addedCount - seenCount;

  const lookAtTop = () => {
    if (!box.current?.scrollTop) setSeenCount(addedCount);
  };
  useLayoutEffect(() => {
    restore();
    lookAtTop();
  }, [answer]);
  useEffect(() => {
    if (error === undefined) return;
    console.error("load files error", error);
    showMessager(lang.error(error), { type: "danger" });
  }, [error, lang]);

  const chooseType = (type: string) => {
    app.params = { type };
    setQuestion(({ search }) => ({ search, type }));
  };
  const search = (text: string) => setQuestion(({ type }) => ({ type, search: text }));
  return (
    <div ref={view} className={classes("app-files", className)}>
      <FilterHeader tabs={TABS} type={question.type} onChange={chooseType}>
        <SearchControl
          placeholder={lang.string("common.search")}
          changeDelay={SEARCH_DELAY}
          onSearchChange={search}
        />
      </FilterHeader>
      {files.length > 0 ? (
        <>
          <div className="app-files-count">
            {isComplete ? (
              lang.format("ext.files.findCount.format", count)
            ) : (
              <>
                <Icon name="loading" className="spin" /> {lang.string("common.loading")}
              </>
            )}
            {unseenCount > 0 && (
              <Button
                className="small plain"
                icon="arrow-up"
                label={`+${unseenCount}`}
                title={lang.string("chat.toolbar.scrollToTop")}
                onClick={() => box.current?.scrollTo({ top: 0 })}
              />
            )}
          </div>
          <div
            // Another question begins at the top.
            key={`${question.type} ${question.search}`}
            ref={box}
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
          </div>
        </>
      ) : (
        <div className="note -flex-auto">
          {error !== undefined ? (
            <>
              <Icon name="alert-outline" />
              {lang.error(error)}
              <Button label={lang.string("common.rerequest")} onClick={retry} />
            </>
          ) : isComplete ? (
            <>
              <Icon name="file-outline" />
              {lang.string("ext.files.findCount.none")}
            </>
          ) : (
            <Spinner label={lang.string("common.loading")} />
          )}
        </div>
      )}
    </div>
  );
}
