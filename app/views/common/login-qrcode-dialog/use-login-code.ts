import { useEffect, useRef, useState } from "react";
import { getCurrentUser } from "@/core/profile";
import { AUTH_TOKEN_FLAG, keyForServer } from "@/core/profile/auth-key";
import type { User } from "@/core/profile/user";
import { getAuthToken } from "@/core/server/auth-token";

/** The address at which the mobile app logs this account in, soon out of date. */
function createLoginCode(user: User, token: string): string {
  const { account, server, serverName, serverNowTime: now, tokenAuthWindow } = user;
  if (!server) return "";
  const authKey = AUTH_TOKEN_FLAG + token;
  const key = keyForServer({ account, authKey, ldap: false, now, tokenAuthWindow });
  return `${server.protocol}//${account}:${key}~0@${server.host}/${serverName}#tavo`;
}

export interface LoginCode {
  /** It holds a login key: it may be drawn, but neither logged nor written into the page. */
  readonly code: string;
  /** The server gives no token. It is asked again with each renewal. */
  readonly isRefused: boolean;
  renew(): void;
}

/** A code that is made anew before it expires, as long as it is shown. */
export default function useLoginCode(isShown: boolean): LoginCode {
  const [user] = useState(getCurrentUser);
  const token = useRef("");
  const [{ code, isRefused }, setCode] = useState({ code: "", isRefused: false });
  /** Each round begins anew. */
  const [round, setRound] = useState(0);
  useEffect(() => {
    if (!isShown || !user) return;
    let isGone = false;
    const generate = async (): Promise<void> => {
      token.current ||= String((await getAuthToken()) || "");
      if (isGone) return;
      const next = token.current && createLoginCode(user, token.current);
      setCode({ code: next, isRefused: next === "" });
    };
    void generate();
    const timer = setInterval(generate, user.tokenAuthWindow * 1000);
    return () => {
      isGone = true;
      clearInterval(timer);
    };
  }, [isShown, user, round]);
  return { code, isRefused, renew: () => setRound((before) => before + 1) };
}
