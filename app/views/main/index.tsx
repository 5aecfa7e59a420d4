import { type HTMLAttributes, memo } from "react";
import { classes } from "@/utils/html-helper";
import "./main.css";

/** What a logged-in user works in. */
function MainView({ className, ...rest }: HTMLAttributes<HTMLDivElement>) {
  return <div {...rest} className={classes("app-main", className)} />;
}

export default memo(MainView);
