/**
 * Addresses of chat servers. Their default port is 11443. `URL` alone isn't sufficient, because it
 * drops a port that is the default of the protocol.
 */
import { maskSecrets } from "@/utils/mask-secrets";

const DEFAULT_PORT = "11443";

const withScheme = (text: string): string =>
  /^https?:\/\//i.test(text) ? text : `https://${text}`;

const readWrittenPort = (text: string): string =>
  /^https?:\/\/(?:[^/?#\\]*@)?[^/?#\\]*:(\d{1,5})(?=[/?#\\]|$)/i.exec(text)?.[1] ?? "";

export class ServerAddress {
  readonly protocol: string;
  /** Can contain the name of a back end. */
  readonly username: string;
  readonly hostname: string;
  /** Never empty. */
  readonly port: string;
  readonly isPortWritten: boolean;
  readonly pathname: string;
  readonly search: string;

  /** Throws an error if the text isn't a valid address. */
  constructor(text: string) {
    const address = withScheme(text.trim());
    const url = new URL(address);
    const writtenPort = readWrittenPort(address);
    this.protocol = url.protocol;
    this.username = url.username;
    this.hostname = url.hostname;
    this.port = writtenPort ? String(Number(writtenPort)) : DEFAULT_PORT;
    this.isPortWritten = writtenPort !== "";
    this.pathname = url.pathname;
    this.search = url.search;
    Object.freeze(this);
  }

  get host(): string {
    return `${this.hostname}:${this.port}`;
  }

  get origin(): string {
    return `${this.protocol}//${this.host}`;
  }

  get href(): string {
    return this.write(this.port);
  }

  /** The address without the default port. */
  get shortHref(): string {
    return this.write(this.port === DEFAULT_PORT ? "" : this.port);
  }

  toString(): string {
    return this.href;
  }

  private write(port: string): string {
    const { protocol, username, hostname, pathname, search } = this;
    const user = username ? `${username}@` : "";
    return `${protocol}//${user}${hostname}${port ? `:${port}` : ""}${pathname}${search}`;
  }
}

export function parseServerAddress(text: string): ServerAddress | undefined {
  try {
    return new ServerAddress(text);
  } catch {
    console.warn(`Cannot parse url ${maskSecrets(text)}`);
    return undefined;
  }
}

/** Adds the protocol if it is missing, and removes the default port. */
export function simplifyServerUrl(text: string): string {
  if (!text) return text;
  return parseServerAddress(text)?.shortHref ?? withScheme(text);
}

/** Compares protocol, host, port and path. */
export function isSameServer(a: string, b: string): boolean {
  if (!a || !b) return a === b;
  const [first, second] = [a, b].map((text) => {
    const address = parseServerAddress(text);
    return address ? `${address.origin}${address.pathname.replace(/\/$/, "")}` : text;
  });
  return first === second;
}

/**
 * Returns the identifier of an account on this computer, which is used for its database, folder and
 * saved data.
 */
export function createIdentify(server: string, account: string): string {
  const { hostname, port, pathname } = new ServerAddress(server);
  const path = pathname === "/" ? "" : pathname.replaceAll("/", "_");
  return `${account}@${hostname}__${port}${path}`;
}

export interface CandidateRules {
  /** Only returns the given address, because it has worked before. */
  readonly isKnown: boolean;
  /** Allows HTTP even if the user has entered an HTTPS address. */
  readonly mayDropEncryption: boolean;
}

export const firstServerInfoUrl = ({ origin, isPortWritten, search }: ServerAddress): string =>
  `${origin}/serverInfo${isPortWritten ? search : ""}`;

/** Returns the possible addresses of the server information, the most likely one first. */
export function listServerInfoUrls(address: ServerAddress, rules: CandidateRules): string[] {
  const first = firstServerInfoUrl(address);
  if (rules.isKnown) return [first];
  const { protocol, hostname, host, port, pathname } = address;
  const path = `${pathname}${pathname.endsWith("/") ? "" : "/"}serverInfo`;
  const otherProtocol = protocol === "https:" ? "http:" : "https:";
  const others =
    port === DEFAULT_PORT
      ? [`${protocol}//${hostname}${path}`]
      : ["https:", "http:"].map((scheme) => `${scheme}//${hostname}:${DEFAULT_PORT}${path}`);
  const mayUse = (url: string) =>
    rules.mayDropEncryption || protocol === "http:" || url.startsWith("https:");
  return [first, `${otherProtocol}//${host}${path}`, ...others].filter(mayUse);
}

/**
 * Returns the server's address with the protocol and port of the candidate that has replied. The
 * path stays the same, because it names the back end in all requests of the login.
 */
export function moveServer({ username, pathname }: ServerAddress, infoUrl: string): string {
  const { protocol, hostname, port } = new URL(infoUrl);
  const user = username ? `${username}@` : "";
  const writtenPort = port || (protocol === "https:" ? "443" : "80");
  return `${protocol}//${user}${hostname}:${writtenPort}${pathname}`;
}
