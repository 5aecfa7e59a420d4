import { spawn } from "node:child_process";
import { once } from "node:events";
import type { PingOptions, PingResult } from "@/constants/channel-data";

/** Builds the arguments of the system's `ping` command, which differ between platforms. */
export function getPingArguments(
  host: string,
  { numeric = false, timeout = 2, min_reply = 1 }: PingOptions,
  platform: NodeJS.Platform,
): string[] {
  if (host === "" || host.startsWith("-")) throw new Error("This is not a valid host name.");
  const [count, time] = [String(min_reply), String(timeout * 1000)];
  if (platform === "win32") return [...(numeric ? [] : ["-a"]), "-n", count, "-w", time, host];
  const wait = platform === "darwin" ? time : String(timeout);
  return [...(numeric ? ["-n"] : []), "-c", count, "-W", wait, host];
}

/**
 * Average reply time in milliseconds, parsed from output such as "time=0.42 ms" or "时间<1ms TTL=64".
 */
export function readPingTime(output: string): number | null {
  const times = [...output.matchAll(/[=<]\s?([\d.]+)\s?ms\b/g)].map((match) => Number(match[1]));
  return times.length > 0 ? times.reduce((sum, time) => sum + time) / times.length : null;
}

export async function ping(host: string, options: PingOptions = {}): Promise<PingResult> {
  const program = spawn("ping", getPingArguments(host, options, process.platform), {
    stdio: ["ignore", "pipe", "pipe"],
    windowsHide: true,
  });
  let output = "";
  for (const stream of [program.stdout, program.stderr]) {
    stream.setEncoding("utf8").on("data", (text: string) => {
      output += text;
    });
  }
  const [code] = await once(program, "close");
  const time = readPingTime(output);
  // On Windows, ping also succeeds when a router replies that the host is unreachable.
  return { host, alive: code === 0 && time !== null, output, time };
}
