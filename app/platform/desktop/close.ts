/**
 * The page's part in closing a main window. The main process only reports the request; the page
 * decides, cleans up and then closes the window.
 */
import { remoteEvents } from "@/constants/remote-events";
import { limitTimePromise } from "@/utils/promise";
import { env } from "./env";
import { expectDialog } from "./own-dialog";
import { windowController } from "./window";

type CloseReason = "close" | "quit";
/** Returns false to keep the window open. */
type RequestCloseHandler = (reason: CloseReason) => unknown;
type BeforeCloseHandler = () => unknown;
type CloseCheck = () => boolean | Promise<boolean>;

/** Maximum time for cleaning up after the window has been hidden. */
const CLEAN_UP_TIME = 30_000;

let requestClose: RequestCloseHandler | undefined;
let beforeClose: BeforeCloseHandler | undefined;
let mayClose: CloseCheck | undefined;

function setWindowRequestCloseHandler(handler?: RequestCloseHandler): void {
  requestClose = handler;
}

function setWindowBeforeCloseHandler(handler?: BeforeCloseHandler): void {
  beforeClose = handler;
}

/** Sets a check that can keep the window open, for example while a transfer is running. */
function setWindowCloseCheck(check?: CloseCheck): void {
  mayClose = check;
}

async function close(): Promise<void> {
  if (mayClose && !(await mayClose())) return;
  try {
    await windowController.hideWindow();
    await limitTimePromise(Promise.resolve(beforeClose?.()), CLEAN_UP_TIME);
  } catch (error) {
    // The window is hidden by now, so it has to be closed despite the error.
    console.error("A task before closing the window has failed.", error);
  }
  await tavoAPI.closeWindow(env.windowName, true);
}

let closing: Promise<void> | undefined;

/** A second request, for example from the tray menu, waits for the first one. */
function confirmToCloseWindow(): Promise<void> {
  closing ??= close().finally(() => {
    closing = undefined;
  });
  return closing;
}

async function handleCloseRequest(reason: CloseReason): Promise<void> {
  if (!requestClose || (await requestClose(reason)) === false) return;
  await confirmToCloseWindow();
}

export function followCloseRequests(): void {
  shellAPI.ipc.on[remoteEvents.EVENT_WINDOW_WILL_CLOSE]((_event, reason) => {
    handleCloseRequest(reason).catch((error) =>
      console.error("The request to close the window failed.", error),
    );
  });
}

interface QuitQuestion {
  readonly message: string;
  readonly rememberText?: string;
  /** Labels for minimising, quitting and cancelling. */
  readonly buttons: readonly [string, string, string];
  /** Receives the choice and whether to remember it; returns what to do. */
  readonly callback?: (answer: QuitAnswer, remember: boolean) => unknown;
}

type QuitAnswer = "minimize" | "close" | "";
const ANSWERS: readonly QuitAnswer[] = ["minimize", "close", ""];

async function showQuitConfirmDialog({
  message,
  rememberText,
  buttons,
  callback,
}: QuitQuestion): Promise<unknown> {
  expectDialog();
  const { response, checkboxChecked } = await shellAPI.showMessageBox({
    type: "question",
    message,
    buttons: [...buttons],
    defaultId: 0,
    cancelId: 2,
    ...(callback && rememberText && { checkboxLabel: rememberText, checkboxChecked: false }),
  });
  const choice = ANSWERS[response] ?? "";
  const answer = callback ? await callback(choice, checkboxChecked) : choice;
  if (answer === "minimize") await windowController.hideWindow();
  else if (answer === "close") confirmToCloseWindow().catch(console.error);
  return answer;
}

export const closeProtocol = {
  setWindowRequestCloseHandler,
  setWindowBeforeCloseHandler,
  setWindowCloseCheck,
  confirmToCloseWindow,
  showQuitConfirmDialog,
};
