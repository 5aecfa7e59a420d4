import { memo, useLayoutEffect, useMemo } from "react";
import replaceable from "@/components/replaceable";
import lang from "@/core/lang";
import { LangContext, useLangName } from "@/core/lang/lang-context";
import { classes } from "@/utils/html-helper";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";
import LoginPage from "@/views/login";
import MainView from "@/views/main";
import "./app-view.css";

/** The login page and the main view next to each other. The one outside the window is inert. */
function AppView() {
  const isVerified = useUserVerified();
  const langName = useLangName();
  const langContext = useMemo(() => ({ lang, langName }), [langName]);
  useLayoutEffect(() => {
    document.body.classList.toggle("app-login-showed", !isVerified);
  }, [isVerified]);
  return (
    <LangContext value={langContext}>
      <div id="app-view" className={classes("affix", { "hide-login": isVerified })}>
        <LoginPage className="dock-left" hidden={isVerified} />
        <MainView inert={!isVerified} />
      </div>
    </LangContext>
  );
}

export default replaceable("views/index/AppView", memo(AppView));
