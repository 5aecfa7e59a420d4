/*
 * Runs a network diagnosis for one account and renders the results as they arrive, with actions to
 * repeat, copy or export them. Mounting starts the first run, and each run puts its growing list
 * into the state, from which both the entries and the log text are built. The symbol in `run`
 * marks the one run that may still write results, so those of a replaced run or an unmounted view
 * are dropped. The actions appear once a run has ended with at least one result.
 */
import { Component, createRef, type HTMLAttributes } from "react";
import Button from "@/components/button";
import { showToast } from "@/components/messager";
import Spinner from "@/components/spinner";
import config from "@/config";
import { lang } from "@/core/lang";
import type { LoginInfo } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { type DiagnosisResult, diagnoseNetwork } from "@/core/server/net-diagnostics";
import platform from "@/platform";
import { formatDate } from "@/utils/date-helper";
import { classes } from "@/utils/html-helper";
import { maskSecrets } from "@/utils/mask-secrets";
import DiagnosisEntry from "./diagnosis-entry";
import "./net-diagnostics.css";

export interface NetDiagnosticsProps extends HTMLAttributes<HTMLDivElement> {
  /** The account whose login failed. */
  user: User | LoginInfo;
  /**
   * Passed to the first diagnosis only; a restart leaves it out.
   */
  loginError?: unknown;
}

interface NetDiagnosticsState {
  /** Whether a diagnosis is running. Null before the first one. */
  readonly waiting: boolean | null;
  /**
   * Replaced as a whole at each progress report, never changed in place.
   */
  readonly results: readonly DiagnosisResult[];
  /**
   * True for `COPIED_TIME` milliseconds after copying; meanwhile the copy button is disabled and
   * has another label.
   */
  readonly copied: boolean;
  /** Results that the user has expanded or collapsed, by id. */
  readonly expandStates: Readonly<Record<number, boolean>>;
}

const COPIED_TIME = 3000;

/**
 * Decides whether an entry starts expanded, as long as the user hasn't toggled it.
 */
const needsAttention = ({ type }: DiagnosisResult): boolean =>
  type === "error" || type === "warning";

/**
 * Turns a thrown value into an ordinary error result, so that an aborted run ends with a visible
 * entry which is also part of the copied and exported logs.
 */
function describeInterruption(error: unknown, id: number): DiagnosisResult {
  // Anything can be thrown, so other values are wrapped: `"timeout"` gives the message `timeout`,
  // with the stack of the wrapper created here.
  const { message, stack } = error instanceof Error ? error : new Error(String(error));
  return {
    id,
    type: "error",
    time: Date.now(),
    message: maskSecrets(
      `${lang.string("diagnostics.diagnoseUnexpectedInterruption")}：${message}`,
    ),
    ...(stack && { detail: maskSecrets(stack) }),
  };
}

/**
 * Code and detail are optional: type `error`, code `E1` and message `No reply` give the time
 * followed by `[ERROR] [E1] No reply`, and a detail starts on a new line.
 */
function formatLogEntry({ time, type, code, message, detail }: DiagnosisResult): string {
  const label = code ? `[${code}] ` : "";
  const line = `${formatDate(time, "yyyy-MM-dd hh:mm:ss.SSS")} [${type.toUpperCase()}] ${label}${message}`;
  return detail ? `${line}\n${detail}` : line;
}

/** Starts a network diagnosis when mounted, and shows each result as soon as it is available. */
export default class NetDiagnostics extends Component<NetDiagnosticsProps, NetDiagnosticsState> {
  override state: NetDiagnosticsState = {
    waiting: null,
    results: [],
    copied: false,
    expandStates: {},
  };

  /**
   * Needed to find the parent element that is scrolled.
   */
  private readonly root = createRef<HTMLDivElement>();
  /** The current diagnosis. Null after unmounting. */
  private run: symbol | null = null;
  private copiedTimer: ReturnType<typeof setTimeout> | undefined;

  override componentDidMount(): void {
    void this.diagnose(false);
  }

  override componentWillUnmount(): void {
    // From here on, `show` in a pending run and the rest of a pending copy do nothing, so neither
    // sets state on the unmounted view.
    this.run = null;
    clearTimeout(this.copiedTimer);
  }

  /** @param restart try to log in again instead of explaining the previous error */
  async diagnose(restart: boolean): Promise<void> {
    // Each call gets its own symbol, which silences a run still in progress: its `show` no longer
    // finds itself in `this.run`.
    const run = Symbol("diagnosis");
    this.run = run;
    const show = (results: readonly DiagnosisResult[], waiting: boolean) => {
      // The scrolling waits for the callback of `setState`, because the new entries count towards
      // the height only after they are rendered.
      if (this.run === run) this.setState({ results, waiting }, () => this.scrollToBottom());
    };
    // Choices are stored by result id, so one made for id 2 would otherwise carry over to a result
    // with id 2 in the new run.
    this.setState({ expandStates: {} });
    show([], true);
    const { user, loginError } = this.props;
    // Declared outside `try` so that the results reported before a failure are still there in
    // `catch`.
    let found: readonly DiagnosisResult[] = [];
    try {
      const all = await diagnoseNetwork(user, restart ? undefined : loginError, (_, results) => {
        found = results;
        show(results, true);
      });
      // The resolved list replaces the reported ones, and `waiting` becomes false, which swaps the
      // spinner for the actions.
      show(all, false);
    } catch (error) {
      // The length serves as the next id: after three results with the ids 0 to 2 the interruption
      // gets 3. This relies on ids that count up from 0, since they are also the React keys.
      show([...found, describeInterruption(error, found.length)], false);
    }
  }

  /** Returns all results as text without passwords and keys. */
  getDiagnoseLogs(): string {
    return this.state.results.map(formatLogEntry).join("\n\n");
  }

  copyDiagnoseLogs = async (): Promise<void> => {
    await platform.call("clipboard.writeText", this.getDiagnoseLogs());
    // The view may have been unmounted while the clipboard was written; going on would start a
    // timer that nothing clears.
    if (!this.run) return;
    this.setState({ copied: true });
    // If two copies finish shortly after each other, the timer of the first would otherwise reset
    // the label too early for the second.
    clearTimeout(this.copiedTimer);
    this.copiedTimer = setTimeout(() => this.setState({ copied: false }), COPIED_TIME);
  };

  exportDiagnoseLogs = async (): Promise<void> => {
    const filename = `${config.pkg.name}-diagnostics-${formatDate(Date.now(), "yyyyMMddhhmmss")}.log`;
    try {
      await platform.call("dialog.showSaveFileDialog", this.getDiagnoseLogs(), { filename });
    } catch (error) {
      console.warn("The diagnosis could not be saved.", error);
      showToast(lang.error(error), { type: "danger", icon: "alert" });
    }
  };

  toggleResult = (id: number, expanded: boolean): void =>
    this.setState(({ expandStates }) => ({ expandStates: { ...expandStates, [id]: expanded } }));

  /**
   * Replaces earlier choices, so entries the user had collapsed open as well.
   */
  expandAllResults = (): void =>
    this.setState(({ results }) => ({
      expandStates: Object.fromEntries(results.map(({ id }) => [id, true])),
    }));

  /** Scrolls the parent element, because this view isn't scrollable. */
  scrollToBottom(): void {
    // The ref is empty while the view isn't mounted, in which case nothing is scrolled.
    const around = this.root.current?.parentElement;
    if (around) around.scrollTop = around.scrollHeight;
  }

  private renderActions() {
    const { copied } = this.state;
    const { contactURL } = config.pkg;
    return (
      <div className="actions">
        <Button
          className="primary"
          label={lang.string("diagnostics.restartDiagnose")}
          onClick={() => this.diagnose(true)}
        />
        {platform.has("clipboard.writeText") && (
          <Button
            label={lang.string(
              copied ? "diagnostics.copiedDiagnoseLogs" : "diagnostics.copyDiagnoseLogs",
            )}
            disabled={copied}
            onClick={this.copyDiagnoseLogs}
          />
        )}
        {platform.has("dialog.showSaveFileDialog") && (
          <Button
            label={lang.string("diagnostics.exportDiagnoseLogs")}
            onClick={this.exportDiagnoseLogs}
          />
        )}
        {contactURL && <Button label={lang.string("diagnostics.contactUs")} url={contactURL} />}
        <Button
          label={lang.string("diagnostics.expandAllDetail")}
          onClick={this.expandAllResults}
        />
      </div>
    );
  }

  override render() {
    // `user` and `loginError` are taken out so that they don't end up as attributes of the `div`;
    // the remaining props do.
    const { user: _user, loginError: _loginError, className, ...rest } = this.props;
    // An id missing from `expandStates` falls back to `needsAttention`, while a stored `false`
    // keeps an error collapsed, because `??` replaces only null and undefined. Likewise `waiting`
    // is compared with `false`, as null means that no run has started.
    const { waiting, results, expandStates } = this.state;
    return (
      <div {...rest} ref={this.root} className={classes("app-net-diagnostics", className)}>
        {results.map((result) => (
          <DiagnosisEntry
            key={result.id}
            result={result}
            isExpanded={expandStates[result.id] ?? needsAttention(result)}
            onToggle={this.toggleResult}
          />
        ))}
        {waiting && <Spinner label={lang.string("diagnostics.waitForDiagnosing")} />}
        {waiting === false && results.length > 0 && this.renderActions()}
      </div>
    );
  }
}
