import dns from "node:dns";
import os from "node:os";
import { localChannels } from "@/constants/channels";
import type { TavrixApp } from "@/main/application";
import { bindChannels } from "@/main/channels/bind";
import { releaseShortcuts } from "@/main/channels/shortcuts";
import { plainBytes } from "./bytes";
import { findCertificateProblem } from "./certificate";
import { findConnectionProblem } from "./connection";
import { readFacts } from "./facts";
import { fileHandlers, forAnyPage } from "./files";
import { ping } from "./ping";
import { endProgram, endPrograms, execute, startProgram } from "./programs";
import { extractZip } from "./zip";

async function encodeText(text: string, encoding: string): Promise<Uint8Array> {
  const { default: iconv } = await import("iconv-lite");
  return plainBytes(iconv.encode(text, encoding));
}

/** Registers the channels behind the pages' `localAPI`. */
export function bindLocalChannels(application: TavrixApp): void {
  bindChannels(application, localChannels, {
    ...fileHandlers,
    "local:start": ({ contents }) => {
      endPrograms(contents);
      releaseShortcuts(contents);
      return readFacts();
    },
    "local:uptime": () => os.uptime(),
    "local:networkInterfaces": () =>
      Object.fromEntries(
        Object.entries(os.networkInterfaces()).map(([name, addresses]) => [name, addresses ?? []]),
      ),
    "local:dnsServers": () => dns.getServers(),
    "local:dnsLookup": (_page, host) => dns.promises.lookup(host),
    "local:findCertificateProblem": forAnyPage(findCertificateProblem),
    "local:findConnectionProblem": forAnyPage(findConnectionProblem),
    "local:spawn": ({ contents }, id, command, args, options) =>
      startProgram(contents, id, command, args, options),
    "local:kill": ({ contents }, id, signal) => endProgram(contents, id, signal),
    "local:exec": ({ contents }, line, options) => execute(contents, line, options),
    "local:ping": forAnyPage(ping),
    "local:extractZip": forAnyPage(extractZip),
    "local:encodeText": forAnyPage(encodeText),
  });
}
