import { useEffect, useRef, useState } from "react";
import { getCurrentUser } from "@/core/profile";
import { AUTH_TOKEN_FLAG, keyForServer } from "@/core/profile/auth-key";
import type { User } from "@/core/profile/user";
import { getAuthToken } from "@/core/server/auth-token";

/**
 * Returns a URL with which the mobile app logs in to this account. It is only valid for a short
 * time.
 */
function createLoginCode(user: User, token: string): string {
  const { account, server, serverName, serverNowTime: now, tokenAuthWindow } = user;
  if (!server) return "";
  const authKey = AUTH_TOKEN_FLAG + token;
  const key = keyForServer({ account, authKey, ldap: false, now, tokenAuthWindow });
  return `${server.protocol}//${account}:${key}~0@${server.host}/${serverName}#tavo`;
}

export interface LoginCode {
  /** Contains a login key. Must not be logged or written into the page as text. */
  readonly code: string;
  /** The server hasn't returned a token. It is requested again when the code is renewed. */
  readonly isRefused: boolean;
  renew(): void;
}

/** Returns a login code and renews it before it expires. */
export default function useLoginCode(isShown: boolean): LoginCode {
  const [user] = useState(getCurrentUser);
  const token = useRef("");
  const [{ code, isRefused }, setCode] = useState({ code: "", isRefused: false });
  /** Changed to generate a new code. */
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
