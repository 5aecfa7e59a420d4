import { memo, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import { entryParams } from "@/core/ui";
import { isOSType } from "@/core/ui/browser-window";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import "@/views/common/language-switch-dialog";
import LoginForm, { type LoginFormHandle } from "./login-form";
import "./login.css";

export interface LoginPageProps {
  className?: string;
  /** The page is outside the window. */
  hidden?: boolean;
  children?: ReactNode;
}

/**
 * Time in milliseconds for which the form is kept after a login, in case the user logs out again.
 */
const KEEP_TIME = 3000;

function useGone(hidden: boolean): boolean {
  const [isGone, setIsGone] = useState(false);
  useEffect(() => {
    if (!hidden) return;
    const timer = setTimeout(() => setIsGone(true), KEEP_TIME);
    return () => {
      clearTimeout(timer);
      setIsGone(false);
    };
  }, [hidden]);
  return hidden && isGone;
}

function LanguageLink() {
  const [lang] = useLang();
  if (!lang.isSupportMultiLanguages()) return null;
  return (
    <a
      className={classes("app-login-lang user-app-no-dragable", {
        "lang-switch-moved": !isOSType("mac"),
      })}
      href="krt:showLanguageSwitchDialog"
    >
      <Icon name="web" />
      &nbsp;{lang.getLangDisplayName()}
    </a>
  );
}

/** Login page. Covers the main view until a user has logged in. */
function LoginPage({ className, hidden = false, children }: LoginPageProps) {
  const [lang] = useLang();
  const form = useRef<LoginFormHandle>(null);
  const isGone = useGone(hidden);
  useLayoutEffect(() => {
    // A form that was kept isn't mounted again, so it has to be focused here.
    if (!hidden) form.current?.focus?.();
  }, [hidden]);
  return (
    <div className={classes("app-login", className)} inert={hidden}>
      {!isGone && (
        <>
          <div className="drag-area user-app-dragable dock" />
          <LanguageLink />
          <img className="app-login-logo" src={lang.getMediaPath("logo-inverse")} alt="logo" />
          <LoginForm ref={form} className="-rounded layer has-padding-xl user-app-no-dragable" />
          {entryParams.loginTip && (
            <div className="app-login-tip small muted">{entryParams.loginTip}</div>
          )}
          {children}
        </>
      )}
    </div>
  );
}

export default replaceable("views/login/Index", memo(LoginPage));
