/**
 * The page's half of closing a main window: the main process only says that somebody wants to close
 * it, and the page decides, cleans up and asks for the end.
 */
import { remoteEvents } from "@/constants/remote-events";
import { limitTimePromise } from "@/utils/promise";
import { env } from "./env";
import { windowController } from "./window";

type CloseReason = "close" | "quit";
/** False keeps the window. */
type RequestCloseHandler = (reason: CloseReason) => unknown;
type BeforeCloseHandler = () => unknown;
type CloseCheck = () => boolean | Promise<boolean>;

/** The hidden window doesn't wait longer for the page to clean up. */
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

/** Whoever has work that ends with the window, such as a running transfer, may ask before. */
function setWindowCloseCheck(check?: CloseCheck): void {
  mayClose = check;
}

async function close(): Promise<void> {
  if (mayClose && !(await mayClose())) return;
  try {
    await windowController.hideWindow();
    await limitTimePromise(Promise.resolve(beforeClose?.()), CLEAN_UP_TIME);
  } catch (error) {
    // Nobody could close an invisible window any more.
    console.error("Something went wrong before the window closed.", error);
  }
  await tavoAPI.closeWindow(env.windowName, true);
}

let closing: Promise<void> | undefined;

/** Whoever asks again meanwhile, as in the tray's menu, waits for the same end. */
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
  /** To minimise, to quit, to do neither. */
  readonly buttons: readonly [string, string, string];
  /** Hears the choice and whether to remember it; answers what shall happen. */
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
