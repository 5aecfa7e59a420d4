import { md5 } from "./md5";

/**
 * Names the session in which an account's embedded pages keep their logins.
 *
 * @param cookie is the session cookie whose name contains the user's id
 */
export const nameWebSession = ({ url, name = "" }: { url: string; name?: string }): string =>
  `persist:web-${md5(`${url} ${name}`)}`;
