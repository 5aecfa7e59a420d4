/** The server can't start. The message is one line for the terminal. */
export class StartRefused extends Error {}

export interface Certificate {
  key: string;
  cert: string;
}

export interface ServerOptions {
  /** A loopback address, so that other machines can't reach the server. */
  host: string;
  port: number;
  seed: number;
  people: number;
  chats: number;
  groups: number;
  messages: number;
  password: string;
  /** Folder for the journal and uploaded files. If empty, nothing is kept after the run. */
  data: string;
  /** Version reported to clients. Methods of later versions are refused. */
  version: string;
  /** Encrypt the WebSocket. */
  cipher: boolean;
  /** Send messages in the compact form of the API scheme. */
  scheme: boolean;
  uploadLimit: number;
  authTokenLifetime: number;
  authTokenWindow: number;
  /** "krm", or "quibb" for the office suite, which supports todos. */
  backend: string;
  /** Domain of the conference server. If empty, this server's own page; "off" for none. */
  conference: string;
  /** Open a second port where tests in other processes control the server. */
  control: boolean;
  /** Add a group whose names, messages and files attack the client. */
  hostile: boolean;
  /** Milliseconds until Robin, 小禾 and ゆき reply. */
  answerDelay: number;
  /** Milliseconds. Default: now. */
  start: number;
  /** Also accept TLS, on a port of its own. */
  certificate?: Certificate;
}

export const DEFAULTS: Omit<ServerOptions, "start"> = {
  host: "127.0.0.1",
  port: 11443,
  seed: 1,
  people: 400,
  chats: 0,
  groups: 0,
  messages: 0,
  password: "tavrix",
  data: "",
  version: "8.0",
  cipher: true,
  scheme: false,
  uploadLimit: 100 * 1024 * 1024,
  authTokenLifetime: 60,
  authTokenWindow: 20,
  backend: "krm",
  conference: "",
  control: false,
  hostile: false,
  answerDelay: 1500,
};
