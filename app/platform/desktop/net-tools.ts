/** Network tools for the connection diagnosis of the login page. */
import type { PingOptions, PingResult } from "@/constants/channel-data";
import { CodedError, Codes } from "@/utils/coded-error";
import { env } from "./env";

const HOST_NAME = /^\w(?:[\w.-]*[\w.])?$/;
const IPV6 = /^(?=.*:)[\da-f:.]+(?:%[\w.-]+)?$/i;

/**
 * Only accepts host names and addresses. Anything else could be read as an option by the called
 * program.
 */
function checkHost(hostname: string, code: string): void {
  if (HOST_NAME.test(hostname) || IPV6.test(hostname)) return;
  throw new CodedError(code, `"${hostname}" is not a valid host name.`, { hostname });
}

const syscallOf = (error: unknown): unknown =>
  error instanceof Error ? Reflect.get(error, "syscall") : undefined;

/** Adds the host name to an error, and whether the system has no such program to run. */
function toolError(error: unknown, code: string, hostname: string): CodedError {
  const coded = CodedError.create(error, code);
  const isMissing = String(syscallOf(error)).startsWith("spawn");
  coded.setExtras({ hostname, ...(isMissing && { isMissing }) });
  return coded;
}

async function dnsLookup(hostname: string): Promise<string> {
  checkHost(hostname, Codes.NET_LOOKUP_FAIL);
  try {
    const { address } = await localAPI.dnsLookupPromise(hostname);
    return address;
  } catch (error) {
    throw toolError(error, Codes.NET_LOOKUP_FAIL, hostname);
  }
}

export type PingReport = Omit<PingResult, "output"> & Partial<Pick<PingResult, "output">>;

async function ping(hostname: string, options: PingOptions = {}): Promise<PingReport> {
  checkHost(hostname, Codes.NET_PING_FAIL);
  try {
    const probe = await localAPI.loadPingProbe();
    const result = await probe(hostname, { numeric: false, timeout: 2, min_reply: 2, ...options });
    const { output, ...report } = result;
    // On Windows the output uses the console's own character set.
    const details = env.isWindowsOS ? {} : { detail: output };
    if (!report.alive) {
      throw new CodedError(Codes.NET_PING_FAIL, `${hostname} is dead.`, details);
    }
    return env.isWindowsOS ? report : result;
  } catch (error) {
    throw toolError(error, Codes.NET_PING_FAIL, hostname);
  }
}

/** Returns the program's output. Without a time limit this can take minutes. */
async function traceroute(hostname: string, limit = 0): Promise<string> {
  const code = Codes.NET_TRACEROUTE_ERROR;
  checkHost(hostname, code);
  let output = "";
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const fail = (message: string) => reject(new CodedError(code, message, { detail: output }));
      const program = localAPI.spawn(env.isWindowsOS ? "tracert" : "traceroute", [hostname]);
      const collect = (text: string): void => {
        output += text;
      };
      program.stdout.on("data", collect);
      program.stderr.on("data", collect);
      program.on("error", reject);
      program.on("close", (status) => {
        if (status === 0) resolve(output);
        else fail(`traceroute result code is ${status}.`);
      });
      if (limit > 0) {
        timer = setTimeout(() => {
          program.kill();
          fail("traceroute timeout.");
        }, limit);
      }
    });
  } catch (error) {
    throw toolError(error, code, hostname);
  } finally {
    clearTimeout(timer);
  }
}

/** Converts an IPv4 address to an unsigned number; returns 0 for other texts. */
function toNumber(address: string): number {
  if (!/^\d{1,3}(?:\.\d{1,3}){3}$/.test(address)) return 0;
  return address.split(".").reduce((number, part) => ((number << 8) | Number(part)) >>> 0, 0);
}

/**
 * Keeps the network part of an address. An empty mask is a special case, because a shift by 32 bits
 * has no effect.
 */
const maskAddress = (address: string, bits: number): number =>
  bits === 0 ? 0 : (toNumber(address) & (0xffffffff << (32 - bits))) >>> 0;

/** Whether an IPv4 address is in one of this machine's subnets. */
function isSameSubnet(address: string): boolean {
  return Object.values(localAPI.osNetworkInterfaces())
    .filter(([first]) => first && !first.internal)
    .flat()
    .some(({ family, cidr }) => {
      const [own = "", bits] = cidr?.split("/") ?? [];
      if (family !== "IPv4" || bits === undefined) return false;
      return maskAddress(address, Number(bits)) === maskAddress(own, Number(bits));
    });
}

export const netTools = {
  dnsLookup,
  ping,
  traceroute,
  isSameSubnet,
  getNameServers: localAPI.dnsGetServers,
  findConnectionProblem: localAPI.findConnectionProblem,
};
