/*
 * Shows a bar while the connection is lost, and ties the reconnect logic to the rest of the
 * client. An effect reports status changes to a `ReconnectEpisodes` object, which acts through the
 * functions given to it here and publishes a state. The bar renders that state and passes clicks
 * on its buttons back to the same object. Unmounting the bar ends the episodes.
 */
import { memo, useEffect, useState, useSyncExternalStore } from "react";
import Avatar from "@/components/avatar";
import Button from "@/components/button";
import replaceable from "@/components/replaceable";
import config from "@/config";
import { events } from "@/core/events";
import { lang } from "@/core/lang";
import { useLangName } from "@/core/lang/lang-context";
import { updateUserInfoOnTray } from "@/core/notice";
import { getCurrentUser, getUserStatus, onUserStatusChange } from "@/core/profile";
import { memberStatus } from "@/core/profile/member";
import { logout, reconnect } from "@/core/server";
import { tellSessionEnd } from "@/core/ui/session-notices";
import platform from "@/platform";
import { CodedError } from "@/utils/coded-error";
import { classes } from "@/utils/html-helper";
import { briefForLog } from "@/utils/log-brief";
import { convertTimes } from "@/utils/string-helper";
import { ReconnectEpisodes, type ReconnectState } from "./reconnect-episode";
import "./auto-reconnect-bar.css";

const DISCONNECT = memberStatus.$.disconnect;

const createEpisodes = (): ReconnectEpisodes =>
  new ReconnectEpisodes({
    reconnect,
    // The rejection is handled here, so a failed logout is only logged.
    logout: () => logout(true).catch(console.error),
    readError: (error) => CodedError.create(error),
    tellRefusal: (error) => tellSessionEnd(error),
    // Returns the text for display and, on the way, logs a brief form of the error in a collapsed
    // console group.
    describe(error) {
      const text = lang.error(error);
      console.groupCollapsed("Login.error", text);
      console.log(briefForLog(error));
      console.groupEnd();
      return text;
    },
    // The user info on the tray is refreshed only when turning gray and if there is a user; the
    // gray state itself is sent both ways.
    setTrayToGray(gray) {
      const user = getCurrentUser();
      if (gray && user) updateUserInfoOnTray(user);
      platform.call("ui.setTrayToGray", gray).catch(console.warn);
    },
    showWindow: () => platform.call("ui.showAndFocusWindow").catch(console.warn),
    // A function, so the setting is read whenever it is needed rather than once at creation.
    showWindowAfter: () => convertTimes(config.ui["app.timeToShowMainWindowAfterOffline"]),
  });

function useReconnectEpisodes(): ReconnectEpisodes {
  // `useState` calls the factory at the first render only, which keeps one object, and thus one
  // subscription, for the life of the bar.
  const [episodes] = useState(createEpisodes);
  useEffect(() => {
    // With this start value, a status that is still unverified at mounting isn't reported; any
    // other status is.
    let last: number | undefined = memberStatus.$.unverified;
    const follow = () => {
      const status = getUserStatus();
      // Repeated events with an unchanged status must not reach the episodes as a new change.
      if (status === last) return;
      last = status;
      episodes.follow(status === DISCONNECT);
    };
    const id = onUserStatusChange(follow);
    // The connection may already be lost when the bar mounts, and no event would tell of that.
    follow();
    // Unsubscribing comes first, so no status change can reach the episodes after their end.
    return () => {
      events.off(id);
      episodes.end();
    };
  }, [episodes]);
  return episodes;
}

/** Message about the current state of reconnecting. */
function Progress({ state }: { state: ReconnectState }) {
  const { isConnecting, failures, failMessage, tick } = state;
  const isShort = config.ui["app.shortenReconnectMessage"];
  // A running attempt takes precedence over the countdown and over earlier failures.
  if (isConnecting) {
    const key = isShort ? "login.autoConnect.connecting.short" : "login.autoConnect.connecting";
    return <span role="status">{lang.string(key)}</span>;
  }
  if (isShort) return <span>{lang.string("login.autoConnect.wait.short")}</span>;
  // Zero failures give the plain waiting text, one or more the text about a failed attempt. The
  // countdown is clamped, so a tick of -1 shows as 0.
  const key = failures > 0 ? "login.autoConnect.failedAndWait" : "login.autoConnect.wait";
  return (
    <span>
      {lang.format(key, Math.max(0, tick))}
      {failMessage && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows the hint, as the pointer does
        <span className="detail hint--bottom" tabIndex={0} data-hint={failMessage}>
          {lang.string("login.autoConnect.errorDetail")}
        </span>
      )}
    </span>
  );
}

/** Shows that the connection is lost and when the client will reconnect. */
function AutoReconnectBar({ className }: { className?: string }) {
  const episodes = useReconnectEpisodes();
  // Both methods are passed unbound, so they must work without `this`. `getState` has to return
  // the same object until something changes, otherwise React would render again and again.
  const state = useSyncExternalStore(episodes.subscribe, episodes.getState);
  useLangName();
  // Must stay below the hooks, which React requires to run in the same order at every render; the
  // status is thus followed even while nothing is shown.
  if (!state.isActive || !state.isShown) return null;
  // The icon alternates with the countdown: tick 4 shows the disconnected one, tick 3 the
  // connected one.
  const waitingIcon = state.tick % 2 === 0 ? "mdi-lan-disconnect" : "mdi-lan-connect";
  return (
    <div
      className={classes(
        "app-auto-reconnect-bar center-content",
        className,
        "app-user-disconnet user-app-no-dragable",
      )}
    >
      <Avatar size={24} icon={state.isConnecting ? "loading spin" : waitingIcon} />
      <Progress state={state} />
      {!state.isConnecting && (
        <Button
          type="a"
          btnClass=""
          label={lang.string("login.autoConnect.connectIM")}
          onClick={() => episodes.retryNow()}
        />
      )}
      {!config.ui["app.hideLogout"] && (
        <Button
          type="a"
          btnClass=""
          label={lang.string("login.autoConnect.logout")}
          onClick={() => episodes.logOut()}
        />
      )}
    </div>
  );
}

export default replaceable("views/main/AutoReconnectBar", memo(AutoReconnectBar));
