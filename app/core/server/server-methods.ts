/**
 * Defines the methods of the chat server. Requests and handlers get their types from here, so that
 * a misspelt name or a wrong parameter is a type error.
 */
import type { Member } from "@/core/profile/member";
import type { MessageFields } from "./socket-message";

type Fields = Readonly<Record<string, unknown>>;

/**
 * Parameters and answer of each method. The answer is what the method's handler returns. Without a
 * handler it is the server's data, which is unknown until it was checked. Names are sent in lower
 * case, and the development server lists them like that.
 *
 * These are the session's own methods. Other modules add theirs:
 * `declare module "@/core/server/server-methods" { interface ServerMethods { chatKick: … } }`
 */
export interface ServerMethods {
  userLogin: (
    serverName: string,
    account: string,
    key: string,
    options: { status: string; simple: boolean },
  ) => boolean;
  userLogout: (isRequested: boolean) => void;
  userUpdate: (changes: Fields) => Member;
  /** Sent with the settings, or with their digest to get the server's copy. */
  userSyncSettings: (account: string, settings: Fields | string) => void;
  userSubscribe: (fields: { type: string; objects: readonly number[] }) => unknown;
  userGetAuthToken: (a: string, b: string) => unknown;
  userRenewAuthToken: (device: string, deviceID: string) => unknown;
  ping: () => void;

  /** Only sent by the server. */
  userKickoff: () => void;
  sysError: () => void;
  sysSessionID: () => void;
}

export type ServerMethod = keyof ServerMethods;

export type MethodParams<Method extends ServerMethod> = Parameters<ServerMethods[Method]>;

/** If the handler returns nothing, the answer is true. */
export type MethodAnswer<Method extends ServerMethod> = ReturnType<ServerMethods[Method]> | true;

/** A request with a list of parameters, with named fields, or without any. */
export type ServerRequest<Method extends ServerMethod = ServerMethod> =
  | { readonly method: Method; readonly params: MethodParams<Method> }
  | {
      readonly method: Method;
      readonly requestData: MethodParams<Method>[0] & MessageFields["requestData"];
    }
  | ([] extends MethodParams<Method> ? Method : never);
