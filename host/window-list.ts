/** All windows, for modules that can't import `BrowserWindow`. */
export interface ListedWindow {
  readonly id: number;
  close(): void;
  destroy(): void;
  isDestroyed(): boolean;
}

const windows = new Set<ListedWindow>();

export const windowList = {
  /** In order of creation. */
  get all(): ListedWindow[] {
    return [...windows];
  },
  add: (window: ListedWindow) => windows.add(window),
  remove: (window: ListedWindow) => windows.delete(window),
};
