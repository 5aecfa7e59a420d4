/** A small web site on this machine, for tests of pages from another origin. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";

export interface SiteAnswer {
  status?: number;
  body?: string;
  type?: string;
  headers?: Record<string, string | string[]>;
}

export interface WebSite {
  readonly origin: string;
  readonly requests: { method?: string; path: string; cookie: string }[];
  stop(): void;
}

/** @param pages are answered with HTML unless they say otherwise; null breaks the connection */
export async function startWebSite(
  pages: Record<string, string | SiteAnswer | null>,
  host = "127.0.0.1",
): Promise<WebSite> {
  const requests: WebSite["requests"] = [];
  const server = createServer((request, response) => {
    const {
      method,
      url: path = "",
      headers: { cookie = "" },
    } = request;
    requests.push({ method, path, cookie });
    const page = pages[path];
    if (page === null) {
      request.socket.destroy();
      return;
    }
    const {
      status = page === undefined ? 404 : 200,
      body = "",
      type = "text/html; charset=utf-8",
      headers = {},
    } = typeof page === "string" ? { body: page } : (page ?? {});
    response.writeHead(status, { "Content-Type": type, ...headers });
    response.end(body);
  });
  await new Promise<void>((resolve) => server.listen(0, host, resolve));
  return {
    origin: `http://${host}:${(server.address() as AddressInfo).port}`,
    requests,
    stop: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}
