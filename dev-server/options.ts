/** The server can't start; the message is one line for the person who started it. */
export class StartRefused extends Error {}

export interface Certificate {
  key: string;
  cert: string;
}

/** Everything that can be asked of a development server. */
export interface ServerOptions {
  /** One of the loopback addresses: nothing but this machine reaches the server. */
  host: string;
  port: number;
  seed: number;
  people: number;
  chats: number;
  messages: number;
  password: string;
  /** Journal and files of the server; without it nothing outlives the run. */
  data: string;
  /** The server version that clients are told; newer methods are unknown. */
  version: string;
  /** Encrypt the socket. */
  cipher: boolean;
  /** Hand out the compact form of messages. */
  scheme: boolean;
  uploadLimit: number;
  authTokenLifetime: number;
  authTokenWindow: number;
  /** "krm" or "quibb", the office suite, which knows todos. */
  backend: string;
  /** The meeting server that clients are told; without one no meeting feature shows. */
  conference: string;
  /** Open the address that tests control the server by. */
  control: boolean;
  /** Add a group whose names, messages and files attack the client. */
  hostile: boolean;
  /** How long those who answer by themselves take, in milliseconds. */
  answerDelay: number;
  /** Milliseconds; by default now. */
  start: number;
  /** Also speak TLS, on a port of its own. */
  certificate?: Certificate;
}

export const DEFAULTS: Omit<ServerOptions, "start"> = {
  host: "127.0.0.1",
  port: 11443,
  seed: 1,
  people: 60,
  chats: 0,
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
