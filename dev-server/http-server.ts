import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { text } from "node:stream/consumers";
import type { Context } from "./context";
import { LoginRefused } from "./login/refused";
import { serverInfo } from "./login/server-info";

type Handler = (
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
) => Promise<void> | void;

/** By the last part of the path, so that everything also answers below a path. */
const ROUTES: Readonly<Record<string, Handler>> = {
  "POST serverInfo": answerServerInfo,
};

export function createHttpServer(contextOf: () => Context) {
  return createServer((request, response) => {
    const url = new URL(request.url ?? "/", "http://localhost");
    const route = `${request.method} ${url.pathname.split("/").at(-1)}`;
    const handler = Object.hasOwn(ROUTES, route) ? ROUTES[route] : undefined;
    if (!handler) {
      // Like servers that know only native clients: no preflight is answered.
      response.writeHead(request.method === "OPTIONS" ? 405 : 404).end();
      return;
    }
    Promise.resolve(handler(contextOf(), request, response, url)).catch((error: unknown) => {
      console.error(error);
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
}

async function answerServerInfo(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const body = await text(request);
  try {
    const root = `http://${request.headers.host ?? new URL(context.address).host}/`;
    const info = serverInfo(context, body, root);
    response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify(info));
  } catch (error) {
    if (!(error instanceof LoginRefused)) throw error;
    response.writeHead(error.status).end(error.body);
  }
}
