import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { Clock } from "./clock";
import { Company } from "./company/company";
import { Connections } from "./connections";
import type { Context } from "./context";
import { Control } from "./control/control";
import { createHttpServer } from "./http-server";
import { Sessions } from "./login/sessions";
import { DEFAULTS, type ServerOptions } from "./options";
import { createSocketServer } from "./socket-server";
import { Store } from "./store/store";

/** Nothing but this machine reaches the server. */
const HOST = "127.0.0.1";

export interface DevServer {
  /** With a trailing "/". */
  readonly address: string;
  readonly port: number;
  /** Steers it, and tells what arrived. */
  readonly control: Control;
  readonly context: Context;
  stop(): Promise<void>;
}

/** Starts a chat server on loopback; port 0 takes any free one. */
export async function startDevServer(given: Partial<ServerOptions> = {}): Promise<DevServer> {
  const options: ServerOptions = { ...DEFAULTS, port: 0, start: Date.now(), ...given };
  const clock = new Clock();
  const zone = -new Date(options.start).getTimezoneOffset();
  const store = new Store(new Company({ ...options, zone }));
  let context: Context | undefined;
  const http = createHttpServer(() => {
    if (!context) throw new Error("the server is still starting");
    return context;
  });
  const port = await listen(http, options.port);
  const address = `http://${HOST}:${port}/`;
  const sessions = new Sessions(clock);
  const connections = new Connections(store);
  const control = new Control();
  context = { options, address, clock, store, sessions, connections, control };
  const sockets = createSocketServer(context);
  http.on("upgrade", (request, socket, head) => {
    if (!/\/ws\/?$/.test(request.url?.split("?")[0] ?? "")) socket.destroy();
    else sockets.handleUpgrade(request, socket, head, (ws) => sockets.emit("connection", ws));
  });
  return {
    address,
    port,
    control,
    context,
    async stop() {
      for (const socket of sockets.clients) socket.terminate();
      sockets.close();
      http.closeAllConnections();
      await new Promise((resolve) => http.close(resolve));
    },
  };
}

async function listen(server: Server, port: number): Promise<number> {
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, HOST, () => {
      server.off("error", reject);
      resolve();
    });
  });
  return (server.address() as AddressInfo).port;
}
