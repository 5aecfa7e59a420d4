import config from "@/config";
import type { User } from "@/core/profile/user";
import { generateRequestURL } from "@/utils/url-helper";

/**
 * The address of a method of the back end that has to know who is asking. It holds the user's key, so
 * it never goes into a log.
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
