import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

export interface SaveDialog {
  /** For the application's environment. */
  readonly path: string;
  /** The path that is chosen from now on; an empty one cancels. */
  answer(path: string): void;
  /** The arguments of the latest dialog. */
  readQuestion(): string;
  remove(): void;
}

/** Replaces the desktop's file dialog: records its arguments and returns the next path. */
export function replaceSaveDialog(): SaveDialog {
  const programs = mkdtempSync(join(tmpdir(), "tavrix-programs-"));
  const notes = join(programs, "notes");
  writeFileSync(
    join(programs, "zenity"),
    `#!/bin/sh\nprintf '%s\\n' "$@" > '${notes}'\ncat '${programs}/answer'\n`,
    { mode: 0o755 },
  );
  return {
    path: `${programs}:${process.env.PATH}`,
    answer: (path) => writeFileSync(join(programs, "answer"), path),
    readQuestion: () => readFileSync(notes, "utf8"),
    remove: () => rmSync(programs, { recursive: true }),
  };
}
