import { useCallback, useEffect, useState } from "react";
import type { FileData } from "@/core/files/file-data";
import { type FilesQuestion, type FoundFiles, SavedFiles } from "@/core/im/saved-files";
import useCurrentUser from "@/views/common/use-current-user";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";

/** Maximum number of files in the list. */
export const LIMIT = 200;

/** Milliseconds for which the previous answer stays, so that a quick one replaces it directly. */
const PATIENCE = 200;

export interface FilesAnswer extends FoundFiles {
  readonly question: FilesQuestion;
  /** Number of files that were added above the others since the question was asked. */
  readonly addedCount: number;
}

interface FilesSearch {
  /** Undefined while the question has no answer. */
  readonly answer: FilesAnswer | undefined;
  readonly error: unknown;
  readonly retry: () => void;
}

const isSameList = (one: readonly FileData[], other: readonly FileData[]): boolean =>
  one.length === other.length && one.every((file, place) => file === other[place]);

/** Updates the answer to the same question, and keeps a list that hasn't changed. */
function updateAnswer(
  held: FilesAnswer | undefined,
  question: FilesQuestion,
  found: FoundFiles,
): FilesAnswer {
  if (held?.question !== question) return { ...found, question, addedCount: 0 };
  const [first] = held.files;
  const added = first ? Math.max(0, found.files.indexOf(first)) : 0;
  const files = isSameList(held.files, found.files) ? held.files : found.files;
  return { ...found, files, question, addedCount: held.addedCount + added };
}

/** Searches the files of all chats, and follows new ones while the view is visible. */
export default function useFoundFiles(question: FilesQuestion, isShown: boolean): FilesSearch {
  const [user] = useCurrentUser();
  const isVerified = useUserVerified();
  const identify = isVerified ? user?.identify : undefined;
  const [attempt, setAttempt] = useState(0);
  /** A new object after each change. */
  const [source, setSource] = useState<{ readonly saved: SavedFiles }>();
  const [answer, setAnswer] = useState<FilesAnswer>();
  const [error, setError] = useState<unknown>();

  useEffect(() => {
    if (!identify) return undefined;
    let isCurrent = true;
    const saved = new SavedFiles(() => setSource({ saved }));
    saved.read().catch((reason: unknown) => {
      if (isCurrent) setError(reason);
    });
    return () => {
      isCurrent = false;
      saved.close();
      setSource(undefined);
      setAnswer(undefined);
      setError(undefined);
    };
  }, [identify, attempt]);

  useEffect(() => {
    if (!source || !isShown) return undefined;
    let isNeeded = true;
    const clearing = setTimeout(() => {
      setAnswer((held) => (held?.question === question ? held : undefined));
    }, PATIENCE);
    source.saved
      .find(question, LIMIT, () => isNeeded)
      .then((found) => {
        if (!found) return;
        clearTimeout(clearing);
        setAnswer((held) => updateAnswer(held, question, found));
      })
      .catch((reason: unknown) => {
        if (isNeeded) setError(reason);
      });
    return () => {
      isNeeded = false;
      clearTimeout(clearing);
    };
  }, [source, question, isShown]);

  const retry = useCallback(() => setAttempt((count) => count + 1), []);
  return { answer, error, retry };
}
