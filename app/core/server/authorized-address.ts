import config from "@/config";
import type { User } from "@/core/profile/user";
import { generateRequestURL } from "@/utils/url-helper";

/**
 * Returns the address of a back-end method that requires a login. It contains the user's key, so it
 * must not be logged.
 */
export function createAuthorizedAddress(user: User, module: string, method: string): string {
  const { account, authKeyForServer, backendURL = "" } = user;
  const { requestType = "GET", requestFix = "-" } = user;
  const params = {
    account,
    token: authKeyForServer,
    device: config.system.device || "desktop",
    url: generateRequestURL("", module, method, {}, { requestType, requestFix: "_" }),
  };
  return generateRequestURL(backendURL, "im", "authorize", params, { requestType, requestFix });
}
