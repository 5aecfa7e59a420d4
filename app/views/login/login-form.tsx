import {
  Component,
  createRef,
  type HTMLAttributes,
  type MouseEvent,
  type RefAttributes,
} from "react";
import Button from "@/components/button";
import Checkbox from "@/components/checkbox";
import { displayHide } from "@/components/display";
import Icon from "@/components/icon";
import InputControl from "@/components/input-control";
import { showToast } from "@/components/messager";
import { showConfirm } from "@/components/modal";
import replaceable from "@/components/replaceable";
import config from "@/config";
import { showContextMenu } from "@/core/context-menu";
import { asStop, type Stop } from "@/core/events";
import { lang, onLangChange } from "@/core/lang";
import {
  emitUserAutoLoginEvent,
  getCurrentUser,
  getLastSavedUser,
  type LoginInfo,
  onUserLogin,
} from "@/core/profile";
import { AUTH_PASSWORD_FLAG, AUTH_TOKEN_FLAG } from "@/core/profile/auth-key";
import { createIdentify } from "@/core/profile/server-address";
import type { User } from "@/core/profile/user";
import { forgetSavedKey, saveUserToStore } from "@/core/profile/user-store";
import { login, logout } from "@/core/server";
import { entryParams, isAutoLoginNextTime } from "@/core/ui";
import { isSessionEndTold } from "@/core/ui/session-notices";
import { getUpdaterStatus } from "@/core/updater";
import platform from "@/platform";
import { CodedError, Codes } from "@/utils/coded-error";
import { classes } from "@/utils/html-helper";
import { briefForLog } from "@/utils/log-brief";
import { PERF, PERF_MARK, PERF_MEASURE } from "@/utils/perf";
import { showLate } from "@/views/common/show-late";
import { normalizeAddress } from "./login-address";
import { readLoginDefaults } from "./login-defaults";
import {
  changeAccount,
  changePassword,
  changeServer,
  createStartFields,
  fillIn,
  isComplete,
  type LoginFields,
  type LoginSwitch,
  logsInByItself,
  readAccount,
  turnSwitch,
} from "./login-fields";
import { listSavedUsers, readSavedUser } from "./saved-accounts";
import { SWAP_USER_DIALOG, showSwapUserDialog } from "./swap-user-dialog";

export type LoginFormProps = HTMLAttributes<HTMLFormElement>;

interface LoginFormState extends LoginFields {
  readonly showServerInput: boolean;
  /** Error message of the last attempt. Cleared when the user types. */
  readonly message: string;
  readonly logging: boolean;
  readonly loginError: CodedError | null;
  readonly showDiagnoseBtn: boolean;
}

type TextField = "serverUrl" | "account" | "password";

/**
 * Errors for which a network diagnosis wouldn't help, because the server has replied or no request
 * was sent.
 */
const CODES_WITHOUT_DIAGNOSIS: readonly string[] = [
  "HTTP_STATUS_401",
  "HTTP_STATUS_402",
  "HTTP_STATUS_403",
  "HTTP_STATUS_405",
  Codes.INVALID_TOKEN,
  Codes.INVALID_URL,
  // The local disk is full.
  "ENOSPC",
];
const REFUSED_KEY_CODES: readonly string[] = ["HTTP_STATUS_401", Codes.INVALID_TOKEN];

const UPDATE_OFFER_DELAY = 3000;
const SHOWN_TOKEN_LENGTH = 32;
const QUESTION_WIDTH = { maxWidth: "25rem" };

/** Only the first form of a page logs in automatically. */
let isFirstForm = true;

const showUpdateGuide = (): void => showLate(import("@/views/common/update-guide-dialog"));

const isStoredKey = (password: string): boolean =>
  password.startsWith(AUTH_PASSWORD_FLAG) || password.startsWith(AUTH_TOKEN_FLAG);

class LoginForm extends Component<LoginFormProps, LoginFormState> {
  readonly lockServer: boolean;
  hasShowedLDAPConfirm = false;
  loginUserData: LoginInfo | null = null;
  userList: readonly User[] = [];
  unmounted = false;

  private readonly serverInput = createRef<HTMLInputElement>();
  private readonly accountInput = createRef<HTMLInputElement>();
  private readonly passwordInput = createRef<HTMLInputElement>();
  private readonly loginButton = createRef<HTMLElement>();
  /** The field that had the focus when the login disabled it. */
  private disabledField: HTMLElement | null = null;
  private stopListening: Stop | undefined;
  private showUpdateDialogTask: ReturnType<typeof setTimeout> | undefined;
  /** The current login attempt. Results of earlier ones are ignored. */
  private current: symbol | null = null;

  constructor(props: LoginFormProps) {
    super(props);
    PERF_MARK("loginFormCreateStart");
    const defaults = readLoginDefaults(config.ui.defaultUser, entryParams);
    const lastSaved = getLastSavedUser();
    // The account that was saved last can be that of another window.
    const user = getCurrentUser() ?? (lastSaved ? readSavedUser(lastSaved) : null);
    const fields = createStartFields(defaults, user);
    this.lockServer = defaults.lockServer;
    this.state = {
      ...fields,
      showServerInput: PERF || fields.serverUrl === "",
      message: "",
      logging: false,
      loginError: null,
      showDiagnoseBtn: false,
    };
  }

  override componentDidMount(): void {
    this.unmounted = false;
    this.stopListening = asStop(
      onLangChange(() => this.handleLangChange()),
      // Messages about the end of a session can also log in, with the key that the form contains.
      onUserLogin((_, error) => this.clearRefusedKey(error)),
    );
    this.focus();
    if (isFirstForm) {
      isFirstForm = false;
      void this.open();
    }
    PERF_MARK("loginFormCreated");
    PERF_MEASURE("loginFormCreateStart", "loginFormCreated", "loginFormCreateTime");
  }

  override componentDidUpdate(_: LoginFormProps, previous: LoginFormState): void {
    const { showServerInput, logging } = this.state;
    if (showServerInput && !previous.showServerInput) this.serverInput.current?.focus();
    if (logging !== previous.logging) this.keepFocus(logging);
  }

  /** Fields lose the focus when they are disabled, so the button has it during the login. */
  private keepFocus(isLogging: boolean): void {
    const { activeElement } = document;
    const button = this.loginButton.current;
    if (!isLogging) {
      if (activeElement === button) this.disabledField?.focus();
      this.disabledField = null;
    } else if (activeElement instanceof HTMLElement && activeElement.matches("form :disabled")) {
      this.disabledField = activeElement;
      button?.focus();
    }
  }

  override componentWillUnmount(): void {
    this.unmounted = true;
    this.stopListening?.();
  }

  /** Focuses the first field, or the password if only that is missing. Typing replaces its text. */
  focus(): void {
    // If the server has ended the session, the user may still be typing a message.
    if (isSessionEndTold()) return;
    const { serverUrl, account, password } = this.state;
    const first = this.serverInput.current ?? this.accountInput.current;
    const field = serverUrl && account && !password ? this.passwordInput.current : first;
    field?.focus();
    field?.select();
  }

  private async open(): Promise<void> {
    // Always read this flag, because reading also clears it. Otherwise it could trigger a login
    // weeks later.
    const isReloaded = isAutoLoginNextTime();
    const isFirstWindow =
      !platform.has("ui.isFirstMainWindow") || platform.call("ui.isFirstMainWindow");
    const opening = { isFirstWindow, isReloaded, isMeasuring: PERF };
    if (!logsInByItself(this.state, opening)) {
      emitUserAutoLoginEvent("skip");
      return;
    }
    this.setState({ logging: true });
    document.body.classList.add("app-auto-logging");
    try {
      emitUserAutoLoginEvent((await this.attempt()) ? "fail" : "success");
    } finally {
      document.body.classList.remove("app-auto-logging");
    }
  }

  private handleLangChange(): void {
    this.setState(({ message, loginError }) => ({
      message: message && loginError ? lang.error(loginError) : message,
    }));
  }

  /** Returns whether the user is logged in. False if the form was unmounted in the meantime. */
  async login(): Promise<boolean> {
    const error = await this.attempt();
    return !error && !this.unmounted;
  }

  /** Logs in with the form's values. Returns the error if it fails. */
  private async attempt(): Promise<CodedError | null> {
    clearTimeout(this.showUpdateDialogTask);
    const attempt = Symbol("attempt");
    this.current = attempt;
    const counts = () => !this.unmounted && this.current === attempt;
    PERF_MARK("loginBegin");
    try {
      const { serverUrl, password: authKey, rememberMe, autoLogin, ldap } = this.state;
      const account = readAccount(this.state);
      const server = normalizeAddress(serverUrl);
      this.loginUserData = { server, account, authKey, rememberMe, autoLogin, ldap };
      await login(this.loginUserData);
    } catch (thrown) {
      PERF_MARK("loginEndWithError");
      PERF_MEASURE("loginBegin", "loginEndWithError", "loginTime");
      const error = CodedError.create(thrown);
      if (counts()) this.handleFailure(error);
      return error;
    }
    PERF_MARK("loginEnd");
    PERF_MEASURE("loginBegin", "loginEnd", "loginTime");
    if (counts()) this.handleSuccess();
    return null;
  }

  private handleFailure(error: CodedError): void {
    const { code } = error;
    // Show no error if the user has cancelled the login.
    if (code === "USER_CANCELED") {
      this.setState({ logging: false });
      return;
    }
    console.collapse("Login.error", "redBg", code, "redPale");
    console.error(briefForLog(error));
    console.groupEnd();
    this.setState({
      message: lang.error(error),
      logging: false,
      loginError: error,
      showDiagnoseBtn: !CODES_WITHOUT_DIAGNOSIS.includes(code),
    });
    // Again, because the password field was disabled until now.
    this.clearRefusedKey(error);
    if (code === Codes.CLIENT_REQUIRE_UPDATE) showUpdateGuide();
  }

  private clearRefusedKey(error: CodedError | null): void {
    if (!error || !REFUSED_KEY_CODES.includes(error.code)) return;
    this.setState(
      (fields) => changePassword(fields, ""),
      () => this.passwordInput.current?.focus(),
    );
  }

  private handleSuccess(): void {
    this.setState({ logging: false, showServerInput: false });
    displayHide(SWAP_USER_DIALOG);
    const { needUpdateOptional, skipped } = getUpdaterStatus();
    if (!needUpdateOptional || skipped) return;
    this.showUpdateDialogTask = setTimeout(showUpdateGuide, UPDATE_OFFER_DELAY);
  }

  handleInputFieldChange(field: TextField, value: string): void {
    this.setState((fields) => {
      const changed = {
        serverUrl: () => changeServer(fields, value),
        account: () => changeAccount(fields, value, this.userList),
        password: () => changePassword(fields, value),
      }[field]();
      return { ...changed, message: "" };
    });
  }

  handleServerUrlChange = (value: string): void => this.handleInputFieldChange("serverUrl", value);
  handleAccountChange = (value: string): void => this.handleInputFieldChange("account", value);
  handlePasswordChange = (value: string): void => this.handleInputFieldChange("password", value);

  private turn(name: LoginSwitch, isOn: boolean): void {
    this.setState((fields) => turnSwitch(fields, name, isOn));
  }

  /** Turning off also counts for the next start if the user quits without logging in again. */
  private turnSaving(name: "rememberMe" | "autoLogin", isOn: boolean): void {
    this.turn(name, isOn);
    const saved = isOn ? null : listSavedUsers().find(({ savedAs }) => savedAs === this.identify);
    if (!saved) return;
    const { rememberMe, autoLogin } = turnSwitch(this.state, name, false);
    saveUserToStore(Object.assign(saved, { rememberMe, autoLogin }));
  }

  handleRememberPasswordChanged = (value: boolean): void => this.turnSaving("rememberMe", value);
  handleAutoLoginChanged = (value: boolean): void => this.turnSaving("autoLogin", value);

  changeLDAP(on: boolean): void {
    this.turn("ldap", on);
  }

  handleLDAPChanged = async (value: boolean): Promise<void> => {
    const isAsking = value && !this.hasShowedLDAPConfirm;
    if (isAsking) {
      this.hasShowedLDAPConfirm = true;
      const isAgreed = await showConfirm(lang.string("login.ldap.confirm"), {
        style: QUESTION_WIDTH,
        actions: [{ type: "submit", label: lang.string("common.continue") }, { type: "cancel" }],
      });
      if (!isAgreed) return;
    }
    this.changeLDAP(value);
    // Confirm the change, because no dialog is shown the second time.
    if (value && !isAsking) showToast(lang.string("login.ldap.turnedOn"), { autoHide: true });
  };

  private askForOpenConnection(): Promise<boolean> {
    const content = (
      <>
        <p>{lang.format("login.nonSecurity.confirm", this.state.serverUrl.trim())}</p>
        <p className="text-gray">{lang.string("login.nonSecurity.detail")}</p>
      </>
    );
    return showConfirm(content, {
      className: "app-login-nonSecurity-dialog",
      style: QUESTION_WIDTH,
      actions: [
        {
          type: "submit",
          label: lang.string("login.nonSecurity.btn"),
          className: "danger-pale text-danger",
        },
        { type: "cancel" },
      ],
    });
  }

  handleLoginBtnClick = async (): Promise<void> => {
    this.setState({ logging: true, message: "" });
    const isOpen = /^\s*http:\/\//i.test(this.state.serverUrl.normalize("NFKC"));
    const isAccepted =
      !isOpen || config.ui["login.skipHTTPSecurityAlert"] || (await this.askForOpenConnection());
    if (isAccepted) await this.login();
    else this.setState({ logging: false });
  };

  handleSwapUserBtnClick = (): void => {
    const { serverUrl, showServerInput } = this.state;
    showSwapUserDialog(
      this.identify,
      this.lockServer || !showServerInput ? serverUrl : undefined,
      (user) => this.choose(user),
    );
  };

  /** Selects an account and cancels a running login. */
  private choose(user: User): void {
    if (this.state.logging) {
      this.current = null;
      logout().catch(console.error);
    }
    this.setState({ ...fillIn(user), logging: false, message: "" }, () => this.focus());
  }

  /** Identifier of the account in the form. Undefined while the form is incomplete. */
  private get identify(): string | undefined {
    const account = readAccount(this.state);
    if (!account || !this.state.serverUrl) return undefined;
    try {
      return createIdentify(normalizeAddress(this.state.serverUrl), account);
    } catch {
      // The address is incomplete.
      return undefined;
    }
  }

  handleSettingBtnClick = (event: MouseEvent<HTMLElement>): void => {
    const { ldap, logging, showServerInput } = this.state;
    const { nativeEvent, currentTarget, detail } = event;
    const isPressedByKey = detail === 0;
    showContextMenu("login.setting", {
      event: nativeEvent,
      ...(isPressedByKey && {
        options: { position: { triggerElement: currentTarget, direction: "below-right" } },
      }),
      ldap,
      logging,
      showServerInput: this.lockServer || showServerInput,
      onLdapChange: this.handleLDAPChanged,
      onRequestShowServerInput: () => this.setState({ showServerInput: true }),
      showAbout: () => showLate(import("@/views/common/about-dialog")),
    });
  };

  handleDiagnoseNetworkBtnClick = (): void => {
    const { loginError } = this.state;
    const user = (loginError?.extras.user as User | undefined) ?? this.loginUserData;
    if (user) showLate(import("./net-diagnostics-dialog"), user, loginError);
  };

  private renderMessage() {
    const { message, loginError, showDiagnoseBtn } = this.state;
    if (message === "") return null;
    return (
      <div className="alert" role="alert">
        <Icon name="alert-circle-outline" />
        <div>
          {message}{" "}
          {loginError && showDiagnoseBtn && (
            <Button type="a" btnClass="" onClick={this.handleDiagnoseNetworkBtnClick}>
              {lang.string("diagnostics.diagnoseNetwork")} »
            </Button>
          )}
        </div>
      </div>
    );
  }

  private renderPassword() {
    const { password, logging } = this.state;
    const isToken = password.includes(AUTH_TOKEN_FLAG);
    return (
      <InputControl
        name="password"
        inputType="password"
        label={lang.string("login.password.label")}
        value={isToken ? password.slice(0, SHOWN_TOKEN_LENGTH) : password}
        onChange={this.handlePasswordChange}
        inputProps={{
          ref: this.passwordInput,
          disabled: logging || isToken,
          // A saved key can only be replaced as a whole, so select all of it.
          onSelect({ currentTarget: input }) {
            const isWhole = input.selectionStart === 0 && input.selectionEnd === input.value.length;
            if (isStoredKey(input.value) && !isWhole) input.select();
          },
        }}
        addon={
          isToken && (
            <Button
              className="hint--bottom-left"
              icon="mdi-backspace-outline"
              data-hint={lang.string("login.password.clear")}
              disabled={logging}
              // Tab and Enter in a filled form log in, instead of deleting the saved login.
              tabIndex={-1}
              onClick={() => {
                if (this.identify) forgetSavedKey(this.identify, password);
                this.handlePasswordChange("");
                requestAnimationFrame(() => this.passwordInput.current?.focus());
              }}
            />
          )
        }
      />
    );
  }

  override render() {
    const { className, ...rest } = this.props;
    const { serverUrl, account, rememberMe, autoLogin, logging, showServerInput } = this.state;
    const isFilled = isComplete(this.state);
    const swapUserButton = (
      <Button
        className="hint--bottom-left"
        icon="sprite-switch-account"
        data-hint={lang.string("login.swapUser")}
        onClick={this.handleSwapUserBtnClick}
      />
    );
    return (
      <form
        {...rest}
        className={classes("app-login-form", className)}
        onSubmit={(event) => event.preventDefault()}
      >
        {this.renderMessage()}
        {showServerInput && (
          <InputControl
            name="serverUrl"
            label={lang.string("login.serverUrl.label")}
            placeholder={lang.string("login.serverUrl.hint")}
            value={serverUrl}
            inputProps={{ ref: this.serverInput, disabled: logging }}
            addon={swapUserButton}
            onChange={this.handleServerUrlChange}
          />
        )}
        <InputControl
          name="account"
          label={lang.string("login.account.label")}
          placeholder={lang.string("login.account.hint")}
          value={account}
          inputProps={{
            ref: this.accountInput,
            disabled: logging,
            // Update the list, because accounts can change while the form is shown.
            onFocus: () => {
              this.userList = listSavedUsers();
            },
          }}
          addon={!showServerInput && swapUserButton}
          onChange={this.handleAccountChange}
        />
        {this.renderPassword()}
        <Button
          ref={this.loginButton}
          id="loginBtn"
          type="submit"
          className={isFilled && !logging ? "primary" : "gray"}
          icon={logging && "loading spin"}
          label={logging ? lang.string("login.btn.logging") : lang.string("login.btn.label")}
          disabled={!isFilled || logging}
          onClick={this.handleLoginBtnClick}
        />
        <div className="options">
          <Checkbox
            label={lang.string("login.rememberMe")}
            checked={rememberMe}
            disabled={logging}
            onChange={this.handleRememberPasswordChanged}
          />
          <Checkbox
            label={lang.string("login.autoLogin")}
            checked={autoLogin}
            disabled={logging}
            onChange={this.handleAutoLoginChanged}
          />
          <Button
            className="hint--bottom-left"
            icon="sprite-settings"
            data-hint={lang.string("login.moreLoginSettings")}
            aria-haspopup="menu"
            onClick={this.handleSettingBtnClick}
          />
        </div>
      </form>
    );
  }
}

/** A form of a package may not have it. */
export interface LoginFormHandle {
  focus?(): void;
}

export default replaceable<LoginFormProps & RefAttributes<LoginFormHandle>>(
  "views/login/Form",
  LoginForm,
);
