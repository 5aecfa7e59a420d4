import { memo } from "react";
import { classes } from "@/utils/html-helper";
import "./login.css";

export interface LoginPageProps {
  className?: string;
  /** Slid out of the window. */
  hidden?: boolean;
}

/** The cover that lies over the main view until somebody has logged in. */
function LoginPage({ className, hidden = false }: LoginPageProps) {
  return (
    <div className={classes("app-login", className)} inert={hidden}>
      <div className="drag-area user-app-dragable dock" />
      <img className="app-login-logo" src="media/img/logo-inverse.png" alt="" />
    </div>
  );
}

export default memo(LoginPage);
