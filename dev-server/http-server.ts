import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { createServer as createSecureServer } from "node:https";
import { text } from "node:stream/consumers";
import { TLSSocket } from "node:tls";
import type { Context } from "./context";
import { misbehave } from "./control/http-misbehaviour";
import { answerDownload } from "./files/download";
import { answerUpdate } from "./files/updates";
import { answerUpload } from "./files/upload";
import { LoginRefused } from "./login/refused";
import { serverInfo } from "./login/server-info";
import { MEETING_PAGE, MEETING_PATH } from "./meeting/page";
import type { Certificate } from "./options";
import { answerPackage } from "./packages/packages";
import { answerBackend } from "./web/backend";
import { sendPage } from "./web/pages";
import { answerAvatar } from "./web/pictures";

type Handler = (
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
) => Promise<void>;

interface Route {
  name: string;
  method: string;
  /** Clients put the name of a back end before "/serverInfo". */
  path: RegExp;
  handler: Handler;
}

const ROUTES: readonly Route[] = [
  { name: "serverInfo", method: "POST", path: /\/serverInfo$/, handler: answerServerInfo },
  { name: "fileUpload", method: "POST", path: /^\/fileUpload$/, handler: answerUpload },
  { name: "fileDownload", method: "GET", path: /^\/fileDownload$/, handler: answerDownload },
  { name: "avatar", method: "GET", path: /^\/avatar\//, handler: answerAvatar },
  { name: "update", method: "GET", path: /^\/update\//, handler: answerUpdate },
  { name: "package", method: "GET", path: /^\/packages\//, handler: answerPackage },
  { name: "backend", method: "GET", path: /^\/backend\//, handler: answerBackend },
  {
    name: "meeting",
    method: "GET",
    path: MEETING_PATH,
    handler: async (_context, _request, response) => sendPage(response, MEETING_PAGE),
  },
  { name: "backend", method: "POST", path: /^\/backend\//, handler: answerBackend },
];

/** Never throws: as a relative address, a path such as "//" would be invalid. */
export const parseAddress = ({ url = "" }: IncomingMessage): URL =>
  new URL(`http://localhost/${url.replace(/^\//, "")}`);

/** Uses TLS if there is a certificate. */
export function createHttpServer(contextOf: () => Context, certificate?: Certificate): Server {
  const listener = (request: IncomingMessage, response: ServerResponse) => {
    const url = parseAddress(request);
    const route = ROUTES.find(
      ({ method, path }) => method === request.method && path.test(url.pathname),
    );
    if (!route) {
      // Real chat servers don't answer preflight requests either.
      response.writeHead(request.method === "OPTIONS" ? 405 : 404).end();
      return;
    }
    const context = contextOf();
    response.setHeader("date", new Date(context.clock.now()).toUTCString());
    const serve = () => route.handler(context, request, response, url);
    const rule = context.control.rules.takeHttp(route.name);
    const served = rule ? misbehave(rule, request, response, serve) : serve();
    served.catch((error: unknown) => {
      console.error(error);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  };
  const server = certificate ? createSecureServer(certificate, listener) : createServer(listener);
  // With a shorter timeout, requests on a busy machine fail because their connection has just
  // closed.
  server.keepAliveTimeout = 60_000;
  return server;
}

async function answerServerInfo(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const body = await text(request);
  const scheme = request.socket instanceof TLSSocket ? "https" : "http";
  try {
    const info = serverInfo(context, body, `${scheme}://${request.headers.host}/`);
    response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(info));
  } catch (error) {
    if (!(error instanceof LoginRefused)) throw error;
    response.writeHead(error.status).end(error.body);
  }
}
