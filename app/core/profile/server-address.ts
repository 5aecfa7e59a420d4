/**
 * Addresses of chat servers. A port that isn't written means 11443 here, so `URL` alone won't do: it
 * forgets a written port that is the scheme's own.
 */
import { maskSecrets } from "@/utils/mask-secrets";

const DEFAULT_PORT = "11443";

const withScheme = (text: string): string =>
  /^https?:\/\//i.test(text) ? text : `https://${text}`;

const readWrittenPort = (text: string): string =>
  /^https?:\/\/(?:[^/?#\\]*@)?[^/?#\\]*:(\d{1,5})(?=[/?#\\]|$)/i.exec(text)?.[1] ?? "";

export class ServerAddress {
  readonly protocol: string;
  /** On servers with several back ends it may name one. */
  readonly username: string;
  readonly hostname: string;
  /** Always there. */
  readonly port: string;
  readonly isPortWritten: boolean;
  readonly pathname: string;
  readonly search: string;

  /** Throws when the text is no address. */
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

  /** As people see it: without the port that everybody uses. */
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

/** An address with its scheme and without the port that everybody uses. */
export function simplifyServerUrl(text: string): string {
  if (!text) return text;
  return parseServerAddress(text)?.shortHref ?? withScheme(text);
}

/** Whether two texts lead to the same server: scheme, host, path and port are the same. */
export function isSameServer(a: string, b: string): boolean {
  if (!a || !b) return a === b;
  const [first, second] = [a, b].map((text) => {
    const address = parseServerAddress(text);
    return address ? `${address.origin}${address.pathname.replace(/\/$/, "")}` : text;
  });
  return first === second;
}

/** Names an account on this machine: its database, its folder and its saved record. */
export function createIdentify(server: string, account: string): string {
  const { hostname, port, pathname } = new ServerAddress(server);
  const path = pathname === "/" ? "" : pathname.replaceAll("/", "_");
  return `${account}@${hostname}__${port}${path}`;
}

export interface CandidateRules {
  /** Try the written address only, since it has worked before. */
  readonly isKnown: boolean;
  /** People may be taken to an address without encryption that they didn't write. */
  readonly mayDropEncryption: boolean;
}

export const firstServerInfoUrl = ({ origin, isPortWritten, search }: ServerAddress): string =>
  `${origin}/serverInfo${isPortWritten ? search : ""}`;

/** Where the server may answer the first question of a login, the likeliest address first. */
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

/** The same server, reached where a candidate has answered: with that port written out. */
export function moveServer({ username }: ServerAddress, infoUrl: string): string {
  const { protocol, hostname, port, pathname } = new URL(infoUrl);
  const user = username ? `${username}@` : "";
  const path = pathname.replace(/serverInfo$/, "");
  return `${protocol}//${user}${hostname}:${port || (protocol === "https:" ? "443" : "80")}${path}`;
}
