/*
 * Draws the navbar and the section of the current route, and redirects the two start paths to the
 * chats. The route is used twice: one hook derives the highlighted navbar id and shares it through
 * context, together with a setter for descendants, while the other parses the route into the match
 * that CacheContainer gets as a prop.
 */
import { type HTMLAttributes, memo, useMemo, useState } from "react";
import { Redirect, Route, useLocation, useRoute } from "wouter";
import replaceable from "@/components/replaceable";
import { getRoutePath } from "@/core/ui/router";
import { classes } from "@/utils/html-helper";
import Routes from "@/views/common/routes";
import useRoutePath from "@/views/common/use-route-path";
import CacheContainer from "./cache-container";
import Navbar from "./navbar";
import { NavbarActiveIDContext } from "./navbar-context";
import { getNavbarID } from "./navbar-id";
import { type SectionMatch, sections } from "./sections";
import "./main.css";

export { NavbarActiveIDContext } from "./navbar-context";

const hasApps = (): boolean => sections.some(({ id }) => id === "apps");

function useNavbarActiveID() {
  const { current: route } = useRoutePath();
  const originNavbarActiveID = getNavbarID(route, hasApps());
  /** Only valid for the route at which it was set. */
  const [replaced, setReplaced] = useState({ route: "", id: "" });
  // An override isn't cleared by navigation, only ignored: set at route A, it has no effect at
  // route B but applies again back at A, unless another was set meanwhile.
  const finalNavbarActiveID = replaced.route === route ? replaced.id : originNavbarActiveID;
  // Memoized, because React searches all mounted sections for consumers when the value changes.
  return useMemo(
    () => ({
      originNavbarActiveID,
      finalNavbarActiveID,
      setFinalNavbarActiveID(id: string) {
        // Read at call time, because the memoized setter survives route changes that leave both
        // ids the same and would then hold an old route.
        const route = getRoutePath();
        // Returning the held object for an unchanged pair lets React skip the update.
        setReplaced((held) => (held.route === route && held.id === id ? held : { route, id }));
      },
    }),
    [originNavbarActiveID, finalNavbarActiveID],
  );
}

function useSectionMatch(): SectionMatch | null {
  const [url] = useLocation();
  const [isMatching, params] = useRoute(Routes.apps.__);
  const { app, filterType, id, params: more }: SectionMatch["params"] = params ?? {};
  // Depends on the single strings, so that an equal match keeps its identity and the memoized
  // CacheContainer can skip rendering.
  return useMemo(
    () => (isMatching ? { url, params: { app, filterType, id, params: more } } : null),
    [isMatching, url, app, filterType, id, more],
  );
}

/** View for logged-in users. Stays mounted until the page is closed. */
function MainView({ className, ...rest }: HTMLAttributes<HTMLDivElement>) {
  const activeID = useNavbarActiveID();
  const match = useSectionMatch();
  return (
    <NavbarActiveIDContext value={activeID}>
      <div {...rest} className={classes("app-main", className)}>
        <Navbar />
        {["/", "/index"].map((path) => (
          <Route key={path} path={path}>
            <Redirect to={Routes.chats._} replace />
          </Route>
        ))}
        <CacheContainer match={match} />
      </div>
    </NavbarActiveIDContext>
  );
}

export default replaceable("views/main/Index", memo(MainView));
