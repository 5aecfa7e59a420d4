/**
 * Finds the paths of chosen, dropped and pasted files. Only the main process can do this, so the
 * events are held back and dispatched again when the paths are known.
 */
import { host } from "./ipc-renderer";

const paths = new WeakMap<File, string>();

/** Files whose paths are being looked up. The main process reads them through `hostFiles`. */
const waiting = new Map<number, File[]>();
let lastKey = 0;

export const webUtils = {
  getPathForFile: (file: File): string => paths.get(file) ?? "",
};

async function findPaths(files: File[]): Promise<void> {
  const key = ++lastKey;
  waiting.set(key, files);
  try {
    const found = (await host.invoke("find-paths", key, files.length)) as string[];
    files.forEach((file, index) => {
      paths.set(file, found[index] ?? "");
    });
  } catch (error) {
    // Without its path the file can still be read.
    console.error(error);
  } finally {
    waiting.delete(key);
  }
}

/** Directory entries of dropped files. */
const entries = new WeakMap<File, FileSystemEntry>();

/** The data of an event is cleared after the event, so the repeated event needs a copy. */
function copyData(from: DataTransfer): DataTransfer {
  const copy = new DataTransfer();
  for (const type of from.types) if (type !== "Files") copy.setData(type, from.getData(type));
  for (const item of from.items) {
    const file = item.getAsFile();
    if (!file) continue;
    const entry = item.webkitGetAsEntry();
    if (entry) entries.set(file, entry);
    copy.items.add(file);
  }
  return copy;
}

/** Copied files have no directory entry, so the original one is returned. */
function keepEntries(): void {
  const getEntry = DataTransferItem.prototype.webkitGetAsEntry;
  DataTransferItem.prototype.webkitGetAsEntry = function () {
    const file = this.getAsFile();
    return (file && entries.get(file)) ?? getEntry.call(this);
  };
}

function holdBack(event: Event): void {
  event.stopImmediatePropagation();
  event.preventDefault();
}

const modifiers = ({ ctrlKey, shiftKey, altKey, metaKey }: MouseEvent) => ({
  ctrlKey,
  shiftKey,
  altKey,
  metaKey,
});

export function followFiles(): void {
  keepEntries();
  Object.defineProperty(window, "hostFiles", { value: (key: number) => waiting.get(key) });

  for (const type of ["input", "change"])
    window.addEventListener(
      type,
      (event) => {
        const field = event.target;
        if (!event.isTrusted || !(field instanceof HTMLInputElement) || field.type !== "file")
          return;
        event.stopImmediatePropagation();
        if (type === "input") return;
        findPaths([...(field.files ?? [])]).then(() => {
          field.dispatchEvent(new Event("input", { bubbles: true }));
          field.dispatchEvent(new Event("change", { bubbles: true }));
        });
      },
      true,
    );

  window.addEventListener(
    "drop",
    (event) => {
      const { dataTransfer, target, clientX, clientY, screenX, screenY } = event;
      if (!event.isTrusted || !dataTransfer || dataTransfer.files.length === 0) return;
      holdBack(event);
      const copy = copyData(dataTransfer);
      const place = { clientX, clientY, screenX, screenY, ...modifiers(event) };
      const again = {
        bubbles: true,
        cancelable: true,
        composed: true,
        dataTransfer: copy,
        ...place,
      };
      findPaths([...copy.files]).then(() => target?.dispatchEvent(new DragEvent("drop", again)));
    },
    true,
  );

  window.addEventListener(
    "paste",
    (event) => {
      const { clipboardData, target } = event;
      if (!event.isTrusted || !clipboardData) return;
      // Screenshots have no path, and what is typed next must follow them.
      if ([...clipboardData.files].every(({ type }) => type === "image/png")) return;
      holdBack(event);
      const copy = copyData(clipboardData);
      const again = { bubbles: true, cancelable: true, composed: true, clipboardData: copy };
      findPaths([...copy.files]).then(() =>
        target?.dispatchEvent(new ClipboardEvent("paste", again)),
      );
    },
    true,
  );
}
