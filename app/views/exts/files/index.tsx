/*
 * Lets somebody filter the files of all chats by type and search text. Both form a question,
 * useFoundFiles turns it into an answer or an error, and the view shows either the list or a note.
 * The type lives in app.params, outside React's state, so it outlasts the view, whereas the text
 * is lost with it.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import Button from "@/components/button";
import useForceUpdate from "@/components/hooks/use-force-update";
import Icon from "@/components/icon";
import { showToast } from "@/components/messager";
import replaceable from "@/components/replaceable";
import SearchControl from "@/components/search-control";
import Spinner from "@/components/spinner";
import type { FilesQuestion } from "@/core/im/saved-files";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import FilterHeader from "@/views/exts/filter-header";
import useIsShown from "@/views/exts/use-is-shown";
import FoundList from "./found-list";
import useFoundFiles from "./use-found-files";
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

/** The files of all chats. */
function AppFiles({ app, className }: AppFilesProps) {
  const [lang] = useLang();
  const view = useRef<HTMLDivElement>(null);
  const { forceUpdate } = useForceUpdate();
  const [search, setSearch] = useState("");
  // A link to this app can change the type while it is open.
  const type = String(app.params?.type ?? "");
  // The hook compares questions by identity: a new object on every render would start the search
  // again and set addedCount back to 0.
  const question = useMemo((): FilesQuestion => ({ search, type }), [search, type]);
  const { answer, error, retry } = useFoundFiles(question, useIsShown(view));
  useEffect(() => {
    if (error === undefined) return;
    console.error("load files error", error);
    showToast(lang.error(error), { type: "danger" });
  }, [error, lang]);

  // An error stays until the hook reads anew, so a changed type or text has to ask for that too.
  // Otherwise the old failure would hide the new answer.
  const retryAfterFailure = useCallback(() => {
    if (error !== undefined) retry();
  }, [error, retry]);
  const changeSearch = useCallback(
    (text: string) => {
      setSearch(text);
      retryAfterFailure();
    },
    [retryAfterFailure],
  );
  const chooseType = (chosen: string) => {
    // React doesn't notice a change to this object, hence the forced update after it.
    app.params = { type: chosen };
    forceUpdate();
    retryAfterFailure();
  };

  const renderNote = () => {
    if (error !== undefined) {
      return (
        <>
          <Icon name="alert-outline" />
          {lang.error(error)}
          <Button label={lang.string("common.rerequest")} onClick={retry} />
        </>
      );
    }
    // An answer without files that isn't complete may still get some, so it counts as loading and
    // not as none found.
    if (!answer?.isComplete) {
      return <Spinner className="app-files-late" label={lang.string("common.loading")} />;
    }
    return (
      <>
        <Icon name="file-outline" />
        {lang.string("ext.files.findCount.none")}
      </>
    );
  };
  // The list's key comes from the answered question, as the previous answer can stay for a moment
  // after the question has changed. An answer to another question gets a new list, which starts at
  // its top with no unseen files.
  return (
    <div ref={view} className={classes("app-files", className)}>
      <FilterHeader tabs={TABS} type={type} onChange={chooseType}>
        <SearchControl
          placeholder={lang.string("common.search")}
          changeDelay={SEARCH_DELAY}
          onSearchChange={changeSearch}
        />
      </FilterHeader>
      {error === undefined && answer && answer.files.length > 0 ? (
        <FoundList key={`${answer.question.type} ${answer.question.search}`} answer={answer} />
      ) : (
        <div className="note -flex-auto">{renderNote()}</div>
      )}
    </div>
  );
}

export default replaceable("views/exts/AppFiles", AppFiles);
