/*
 * Describes the one object through which request handlers and test actions reach the server's
 * state. The imports are types only and vanish when compiled, so modules that import Context can
 * be named here without a circular import at run time.
 */
import type { Clock } from "./clock";
import type { Connections } from "./connections";
import type { Control } from "./control/control";
import type { FileStore } from "./files/file-store";
import type { Updates } from "./files/updates";
import type { Sessions } from "./login/sessions";
import type { Rooms } from "./meeting/rooms";
import type { ServerOptions } from "./options";
import type { Packages } from "./packages/packages";
import type { Store } from "./store/store";
import type { WebLogins } from "./web/logins";

/** The server's shared state, passed to every request handler. */
export interface Context {
  readonly options: ServerOptions;
  /** Base address for clients, with a trailing "/". */
  readonly address: string;
  readonly port: number;
  readonly clock: Clock;
  readonly store: Store;
  readonly sessions: Sessions;
  readonly connections: Connections;
  /**
   * Readonly protects the reference, not what is behind it: offering an update assigns a new
   * serverInfo to this object.
   */
  readonly control: Control;
  readonly files: FileStore;
  readonly updates: Updates;
  readonly packages: Packages;
  readonly webLogins: WebLogins;
  readonly rooms: Rooms;
}
