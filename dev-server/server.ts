import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";
import { Clock } from "./clock";
import { Company, EDITION } from "./company/company";
import { Connections } from "./connections";
import type { Context } from "./context";
import { Actions } from "./control/actions";
import { Control } from "./control/control";
import { createControlServer } from "./control/http-control";
import { FileStore } from "./files/file-store";
import { Updates } from "./files/updates";
import { createHttpServer, parseAddress } from "./http-server";
import { Sessions } from "./login/sessions";
import { startCalendar } from "./meeting/calendar";
import { MEETING_PATH } from "./meeting/page";
import { Rooms } from "./meeting/rooms";
import { DEFAULTS, type ServerOptions } from "./options";
import { Packages } from "./packages/packages";
import { startAnswering } from "./people/answering";
import { createSocketServer } from "./socket-server";
import { Journal } from "./store/journal";
import { Store } from "./store/store";
import { WebLogins } from "./web/logins";

export interface DevServer {
  /** With a trailing "/". */
  readonly address: string;
  readonly port: number;
  /** The address for TLS; empty without a certificate. */
  readonly secureAddress: string;
  readonly control: Control;
  readonly actions: Actions;
  /** Address where other processes control the server; empty unless the option `control` is on. */
  readonly controlAddress: string;
  stop(): Promise<void>;
}

/** Starts a chat server on loopback, by default on any free port. */
export async function startDevServer(given: Partial<ServerOptions> = {}): Promise<DevServer> {
  const options: ServerOptions = { ...DEFAULTS, port: 0, start: Date.now(), ...given };
  let context: Context | undefined;
  const contextOf = () => {
    if (!context) throw new Error("the server is still starting");
    return context;
  };
  const http = createHttpServer(contextOf);
  const port = await listen(http, options.port, options.host);
  try {
    const { store, journal } = await openStore(options, given);
    const clock = new Clock();
    const address = `http://${options.host}:${port}/`;
    context = {
      options,
      port,
      address,
      clock,
      store,
      sessions: new Sessions(clock),
      connections: new Connections(store),
      control: new Control(),
      files: await FileStore.open(options.data),
      updates: new Updates(),
      packages: new Packages(address),
      webLogins: new WebLogins(),
      rooms: new Rooms(store),
    };
    const secure = options.certificate && createHttpServer(contextOf, options.certificate);
    return await serve(context, http, secure, journal);
  } catch (error) {
    http.close();
    throw error;
  }
}

async function serve(
  context: Context,
  http: Server,
  secure: Server | undefined,
  journal: Journal | undefined,
): Promise<DevServer> {
  const sockets = createSocketServer(context);
  const meetingSockets = new WebSocketServer({ noServer: true });
  for (const server of [http, secure]) {
    server?.on("upgrade", (request, socket, head) => {
      const { pathname } = parseAddress(request);
      if (/\/ws\/?$/.test(pathname)) {
        sockets.handleUpgrade(request, socket, head, (ws) => sockets.emit("connection", ws));
      } else if (MEETING_PATH.test(pathname)) {
        meetingSockets.handleUpgrade(request, socket, head, (ws) =>
          context.rooms.connect(pathname.slice(1), ws),
        );
      } else socket.destroy();
    });
  }
  const actions = new Actions(context);
  const steering = context.options.control
    ? createControlServer(context.control, actions)
    : undefined;
  const stopAnswering = startAnswering(context);
  const stopCalendar = startCalendar(context);
  const { host } = context.options;
  const addressOf = async (scheme: string, server: Server | undefined) =>
    server ? `${scheme}://${host}:${await listen(server, 0, host)}/` : "";
  return {
    address: context.address,
    port: context.port,
    secureAddress: await addressOf("https", secure),
    control: context.control,
    actions,
    controlAddress: await addressOf("http", steering),
    async stop() {
      await stopAnswering();
      stopCalendar();
      actions.stopNoise();
      const clients = [...sockets.clients, ...meetingSockets.clients];
      const closed = clients.map(
        (socket) => new Promise((resolve) => socket.once("close", resolve)),
      );
      for (const socket of clients) socket.terminate();
      await Promise.all(closed);
      sockets.close();
      await Promise.all([http, secure, steering].map(close));
      await context.files.close();
      journal?.close();
    },
  };
}

async function close(server: Server | undefined): Promise<void> {
  server?.closeAllConnections();
  await new Promise<void>((resolve) => (server ? server.close(() => resolve()) : resolve()));
}

async function openStore(options: ServerOptions, given: Partial<ServerOptions>) {
  const { seed, people, chats, groups, messages, hostile, start, password, data } = options;
  const zone = -new Date(start).getTimezoneOffset();
  const plan = { seed, people, chats, groups, messages, hostile, start, zone, firstId: 0 };
  if (data === "") return { store: new Store(new Company({ ...plan, password })) };
  const journal = await Journal.open(data, { ...plan, edition: EDITION }, given);
  const company = new Company({ ...journal.header, password });
  const store = new Store(company, (change) => journal.write(change));
  for (const change of journal.replay()) store.apply(change);
  return { store, journal };
}

async function listen(server: Server, port: number, host: string): Promise<number> {
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, host, () => {
      server.off("error", reject);
      resolve();
    });
  });
  return (server.address() as AddressInfo).port;
}
