/** Tells the page's own dialogs from other programs, since both take the focus from its window. */
let isOpen = false;

/** Call this before a dialog of the desktop opens. */
export function expectDialog(): void {
  isOpen = true;
}

function expectFileDialog({ target }: Event): void {
  if (target instanceof HTMLInputElement && target.type === "file") expectDialog();
}

/** Called once per page. */
export function followDialogs(): void {
  shellAPI.onWindowFocus(() => {
    isOpen = false;
  });
  // The browser opens the dialog of a file field by itself.
  addEventListener("click", expectFileDialog, { capture: true });
}

/** Whether another program has the focus, and no window or dialog of this one. */
export const isOtherProgramFocused = async (): Promise<boolean> =>
  !isOpen && !(await shellAPI.hasFocus());
