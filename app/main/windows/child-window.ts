/*
 * Builds a window from the features and address with which a page opened it, and can ask the user
 * before closing it. A close request that needs an answer is prevented first; askToClose then puts
 * the question and, once confirmed, clears closeConfirm and closes again. That second request
 * passes through the same handler without a question.
 */
import type { BrowserWindow, DidCreateWindowDetails } from "electron";
import { mainLang } from "@/main/language";
import { askQuestion } from "@/main/question";
import { AppBaseWindow, type AppBaseWindowOptions, type ClosingEvent } from "./base-window";
import { answerChildWindowClose } from "./close-rules";
import type { ChildWindowOptions } from "./window-features";
import { readWindowQuery } from "./window-url";

type ChildCallbacks = Pick<AppBaseWindowOptions, "onFocus" | "onClose" | "onClosed">;

/** A window that the page of a main window has opened. */
export class AppChildWindow extends AppBaseWindow {
  /**
   * A changeable copy of the option: clearing it lets the next close request through.
   */
  closeConfirm: boolean;
  private isAsking = false;

  constructor(
    readonly parentWinName: string,
    nativeWindow: BrowserWindow,
    readonly details: DidCreateWindowDetails,
    callbacks: ChildCallbacks = {},
  ) {
    const features: ChildWindowOptions = details.options;
    const { closeConfirm = false, overlayIcon, maximize, center, title } = features;
    const { closeConfirmLabel = "common.closeWindowConfirm" } = features;
    // Later keys win, so the callbacks and features replace values of the same name from the
    // address, even where a feature is undefined.
    super(nativeWindow, {
      ...readWindowQuery(details.url),
      ...callbacks,
      closeConfirm,
      closeConfirmLabel,
      overlayIcon,
      maximize,
    });
    this.closeConfirm = closeConfirm;
    if (center) nativeWindow.center();
    if (title) nativeWindow.setTitle(title);
  }

  protected override handleWindowClose(event: ClosingEvent): void {
    const { closeReason, closed, closeConfirm, isPageGone } = this;
    this.log(`close, reason=${closeReason}, closed=${closed}, closeConfirm=${closeConfirm}`);
    if (closed) return;
    this.options.onClose?.(event, closeReason, this);
    if (answerChildWindowClose({ closeConfirm, isPageGone }) === "close") return;
    event.preventDefault();
    // Further requests while the question is open are prevented too, but open no second box.
    if (!this.isAsking) void this.askToClose();
  }

  private async askToClose(): Promise<void> {
    this.isAsking = true;
    try {
      const label = this.options.closeConfirmLabel ?? "";
      const isConfirmed = await askQuestion(this.nativeWindow, {
        message: mainLang.string(label, null) ?? "确定要关闭窗口吗？",
        confirm: mainLang.string("common.confirm", "确定"),
        cancel: mainLang.string("common.cancel", "取消"),
      });
      if (!isConfirmed) return;
      this.closeConfirm = false;
      // Passes the earlier reason on, because a bare close() would turn "quit" into "close".
      this.close(this.closeReason);
    } catch (error) {
      this.log("error when show close message box: ", error);
    } finally {
      // Also needed after an error: if the flag stayed set, later requests would be prevented
      // without a question and the window would stay open.
      this.isAsking = false;
    }
  }
}
