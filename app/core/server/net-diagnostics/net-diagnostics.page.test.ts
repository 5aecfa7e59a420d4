/*
 * Runs the whole diagnosis against a simulated machine and compares the order of its findings. The
 * mocks installed before each test read the shared `machine` object when they are called, so a
 * case only has to override the tools that it needs to break. Each expected list ends with the
 * summary, and the listener must hear the same results as the caller gets.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";
import platform from "@/platform";
import { CodedError } from "@/utils/coded-error";
import { type DiagnosisResult, diagnoseNetwork } from ".";

/**
 * Used both as the login's key and as the token in the server's reply. Neither may reach the
 * report's text.
 */
const SECRET = "tavrix-password";

/** Results of the network tools. Each case overrides some of them. */
const healthy = {
  isOnline: true,
  nameServers: ["10.0.0.1"],
  lookUp: async () => "192.0.2.7",
  ping: async () => ({ alive: true, time: 12, output: "12 ms" }),
  isNear: false,
  traceroute: async () => "1  router",
  connection: null as string | null,
  fetch: async (): Promise<Response> => Response.json({ token: SECRET, version: "8.0" }),
};

/**
 * The mocks look this variable up on each call, so a test can still change it after they are
 * installed.
 */
let machine: typeof healthy;

beforeEach(() => {
  // A fresh copy, because the cases assign their overrides to it and `healthy` must stay intact.
  machine = { ...healthy };
  lang.change("zh-cn", zhCN);
  for (const name of ["log", "warn", "error"] as const) vi.spyOn(console, name).mockReturnValue();
  vi.spyOn(navigator, "onLine", "get").mockImplementation(() => machine.isOnline);
  vi.spyOn(globalThis, "fetch").mockImplementation(() => machine.fetch());
  Object.assign(platform.modules.netTools, {
    getNameServers: () => machine.nameServers,
    dnsLookup: () => machine.lookUp(),
    ping: () => machine.ping(),
    isSameSubnet: () => machine.isNear,
    traceroute: () => machine.traceroute(),
    findConnectionProblem: async () => machine.connection,
  });
});
afterEach(() => vi.restoreAllMocks());

/**
 * Creates a tool that rejects with the given code.
 */
const fails = (code: string) => async () => {
  throw new CodedError(code, "It failed.", { detail: "output" });
};

/**
 * The isMissing mark makes the checks add a note instead of an error.
 */
const lacksProgram = async () => {
  throw new CodedError("NET_PING_FAIL", "spawn ping ENOENT", { isMissing: true });
};

/**
 * Shortens a result to its type and code, such as "error NET_LOOKUP_FAIL", or just "info" if it
 * has no code.
 */
const name = ({ type, code }: DiagnosisResult): string => (code ? `${type} ${code}` : type);

/**
 * This code belongs to the network errors, so it makes the diagnosis run the checks.
 */
const unreachable = () => new CodedError("HTTP_REQUEST_FAIL", "Failed to fetch");

test.each<[string, Partial<typeof healthy>, string[]]>([
  ["nothing", {}, ["info", "info", "info", "info", "error HTTP_REQUEST_FAIL", "error"]],
  [
    "no network",
    { isOnline: false, lookUp: fails("NET_LOOKUP_FAIL") },
    ["warning NET_OFFLINE", "error NET_LOOKUP_FAIL", "error"],
  ],
  [
    "unusual name servers and a slow host in the local network",
    {
      nameServers: ["127.0.0.1"],
      isNear: true,
      // 1500 ms is above the limit of 1000, which turns the info into a warning. As the host is
      // near, no traceroute follows.
      ping: async () => ({ alive: true, time: 1500, output: "" }),
    },
    ["warning NAMESERVER_NOT_FOUND", "info", "warning", "info", "error HTTP_REQUEST_FAIL", "error"],
  ],
  [
    "only failed requests if ping and traceroute aren't installed",
    { ping: lacksProgram, traceroute: lacksProgram },
    ["info", "info", "info", "info", "error HTTP_REQUEST_FAIL", "error"],
  ],
  [
    "a closed port on a host that doesn't answer pings",
    {
      ping: fails("NET_PING_FAIL"),
      traceroute: fails("NET_TRACEROUTE_ERROR"),
      // The failed request alone gives no reason. ECONNREFUSED from the connection check becomes
      // HTTP_ECONNREFUSED.
      fetch: () => Promise.reject(new TypeError("Failed to fetch")),
      connection: "ECONNREFUSED",
    },
    [
      "info",
      "error NET_PING_FAIL",
      "error NET_TRACEROUTE_ERROR",
      "error HTTP_ECONNREFUSED",
      "error",
    ],
  ],
  [
    "a server that refuses the request",
    { fetch: async () => Response.json({ message: "No." }, { status: 405 }) },
    ["info", "info", "info", "error HTTP_STATUS_405", "error"],
  ],
  [
    "a server that isn't a chat server",
    { fetch: async () => new Response("<html>") },
    ["info", "info", "info", "error HTTP_ERROR", "error"],
  ],
])("finds %s", async (_, found, expected) => {
  Object.assign(machine, found);
  const heard: DiagnosisResult[] = [];
  const info = { server: "https://chat.firm.com", account: "a+b@firm.com", authKey: SECRET };
  const results = await diagnoseNetwork(info, unreachable(), (result, all) => {
    heard.push(result);
    // Ids count from 0, and the list already contains the new result when the listener is called.
    expect(all).toHaveLength(result.id + 1);
  });
  // The first info is the start of the diagnosis, which the cases leave out.
  expect(results.map(name)).toEqual(["info", ...expected]);
  expect(heard).toEqual(results);
  // A brace would be a placeholder that wasn't filled in. The pattern also rejects empty messages.
  for (const { message } of results) expect(message).toMatch(/^[^{}]+$/);
  // Users send this report to others.
  expect(JSON.stringify(results.map(({ message, detail }) => [message, detail]))).not.toContain(
    SECRET,
  );
});

test("an IP address isn't resolved, and a reachable server needs no network checks", async () => {
  const info = { server: "https://192.0.2.7", account: "mia" };
  const network = await diagnoseNetwork(info, unreachable());
  expect(network.map(name)).toEqual([
    "info",
    "info",
    "info",
    "info",
    "error HTTP_REQUEST_FAIL",
    "error",
  ]);
  // A 401 is a reply of the server, so the checks are skipped and only the login error is
  // reported.
  const refused = await diagnoseNetwork(info, new CodedError("HTTP_STATUS_401"));
  expect(refused.map(name)).toEqual(["info", "error HTTP_STATUS_401", "error"]);
  expect(refused[1]?.message).toBe(zhCN["error.HTTP_STATUS_401"]);
  // The counts are taken before the summary is added, so it doesn't count itself.
  expect(refused[2]).toMatchObject({ errorsCount: 1, warningsCount: 0 });
});
