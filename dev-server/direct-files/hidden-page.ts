import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { sendPage } from "@dev-server/web/pages";
import { type WebSocket, WebSocketServer } from "ws";
import { type Command, holdConnections, type Report } from "./script";

const BROWSERS = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"];
const SWITCHES = [
  "--headless=new",
  // Ends the browser together with this process.
  "--remote-debugging-pipe",
  "--allow-loopback-in-peer-connection",
  "--use-fake-device-for-media-stream",
  "--use-fake-ui-for-media-stream",
  "--no-first-run",
  ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
];
/** The browser takes 200 MB, so it is closed after so many milliseconds without a connection. */
const IDLE_TIME = 10_000;
/** Length of a file's id. */
const ID_LENGTH = 36;

export interface PageListener {
  hear(report: Report): void;
  /** Receives a part of a file. */
  take(id: string, part: Buffer): void;
}

/** Starts the first browser that is installed. Returns null if there is none. */
async function startBrowser(args: string[]): Promise<ChildProcess | null> {
  for (const name of [process.env.TAVRIX_BROWSER ?? "", ...BROWSERS].filter(Boolean)) {
    const browser = spawn(name, args, { stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"] });
    const isStarted = await new Promise((resolve) => {
      browser.once("spawn", () => resolve(true)).once("error", () => resolve(false));
    });
    if (isStarted) return browser;
  }
  return null;
}

interface OpenPage {
  readonly socket: WebSocket;
  close(): Promise<void>;
}

async function openPage({ hear, take }: PageListener): Promise<OpenPage | null> {
  // Other pages of this machine don't know the path.
  const path = `/${randomUUID()}`;
  const server = createServer((_request, response) =>
    sendPage(response, `<script>(${holdConnections})()</script>`),
  );
  const sockets = new WebSocketServer({ server, path });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`;
  const profile = await mkdtemp(join(tmpdir(), "tavrix-page-"));
  const browser = await startBrowser([...SWITCHES, `--user-data-dir=${profile}`, address]);
  const close = async (): Promise<void> => {
    server.close();
    server.closeAllConnections();
    if (browser?.exitCode === null) {
      browser.kill();
      await once(browser, "exit");
    }
    await rm(profile, { recursive: true, force: true, maxRetries: 10 });
  };
  const connection = new Promise<WebSocket | null>((resolve) => {
    sockets.once("connection", resolve);
    browser?.once("exit", () => resolve(null));
  });
  const socket = browser && (await connection);
  if (!socket) {
    await close();
    return null;
  }
  await once(socket, "message");
  socket.on("message", (frame: Buffer, isBinary) => {
    if (!isBinary) hear(JSON.parse(frame.toString()));
    else take(frame.toString("latin1", 0, ID_LENGTH), frame.subarray(ID_LENGTH));
  });
  return { socket, close };
}

/** A page in a hidden browser that holds the connections of simulated people. */
export class HiddenPage {
  private page: Promise<OpenPage | null> | undefined;
  private readonly connections = new Set<string>();
  private idleTimer: NodeJS.Timeout | undefined;

  constructor(private readonly listener: PageListener) {}

  /** Opens the page for a connection. Returns false if there is no browser. */
  async open(key: string): Promise<boolean> {
    clearTimeout(this.idleTimer);
    this.connections.add(key);
    this.page ??= openPage(this.listener);
    const page = await this.page;
    page?.socket.once("close", () => {
      this.page = undefined;
    });
    return page !== null;
  }

  async tell(command: Command): Promise<void> {
    const page = await this.page;
    page?.socket.send(JSON.stringify(command));
    if (!("close" in command)) return;
    this.connections.delete(command.key);
    if (this.connections.size > 0) return;
    clearTimeout(this.idleTimer);
    this.idleTimer = setTimeout(() => this.stop(), IDLE_TIME);
  }

  async stop(): Promise<void> {
    clearTimeout(this.idleTimer);
    const { page } = this;
    this.page = undefined;
    await (await page)?.close();
  }
}
