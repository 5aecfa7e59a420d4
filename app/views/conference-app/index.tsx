import { Redirect } from "wouter";
import { canUseConference } from "@/core/conference/conference-helper";
import { classes } from "@/utils/html-helper";
import Routes from "@/views/common/routes";
import useCurrentUser from "@/views/common/use-current-user";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";
import useLang from "@/views/common/use-lang";
import type { SectionProps } from "@/views/main/sections";
import ConferenceAppGrid from "./conference-app-grid";
import ConferenceAppPageActions from "./page-actions";
import "./conference-app.css";

/** Section with the user's meetings. */
export default function ConferenceAppPage({
  className,
  hidden = false,
}: Partial<Pick<SectionProps, "className" | "hidden">>) {
  const [lang] = useLang();
  const [user] = useCurrentUser();
  const isVerified = useUserVerified();
  // The route may be left over from a login to another server.
  if (isVerified && !hidden && !canUseConference()) return <Redirect to={Routes.chats._} replace />;
  return (
    <section className={classes("app-conference-page dock", className)} hidden={hidden}>
      <header className="user-app-dragable">{lang.string("common.audioVideoConference")}</header>
      <ConferenceAppPageActions />
      {user && isVerified && <ConferenceAppGrid identify={user.identify} isShown={!hidden} />}
    </section>
  );
}
