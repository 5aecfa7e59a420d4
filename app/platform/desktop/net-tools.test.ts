/*
 * Checks the subnet comparison, the host name filter and the error details of the network tools.
 * Each test puts its own fakes into `bridge.localAPI`, and the tools look these functions up when
 * they are called, so no real ping or traceroute runs. The fakes aren't removed afterwards, so a
 * test has to set the ones it relies on.
 */
import { expect, test, vi } from "vitest";
import { bridge } from "@/platform/testing/bridge";
import { netTools } from "./net-tools";

const address = (cidr: string, internal = false) => ({
  cidr,
  internal,
  family: cidr.includes(":") ? "IPv6" : "IPv4",
});

test.each([
  ["the same subnet", "192.168.1.20", [[address("192.168.1.5/24")]], true],
  ["another one", "192.168.2.20", [[address("192.168.1.5/24")]], false],
  ["high addresses", "200.1.2.5", [[address("200.1.2.4/30")]], true],
  [
    "the second address of an interface",
    "10.1.1.1",
    [[address("fe80::1/64"), address("10.0.0.5/8")]],
    true,
  ],
  [
    "the local loopback interface",
    "10.1.1.1",
    [[address("127.0.0.1/8", true), address("10.0.0.5/8")]],
    false,
  ],
  ["an empty subnet mask", "8.8.8.8", [[address("10.0.0.5/0")]], true],
  ["a subnet with a single address", "10.0.0.6", [[address("10.0.0.5/32")]], false],
  ["no address", "chat.example.com", [[address("10.0.0.5/8")]], false],
])("whether an address is in the local subnet: %s", (_, host, interfaces, isSame) => {
  // Spreading the array gives an object with the keys "0", "1" and so on, which replace the
  // interface names.
  Object.assign(bridge.localAPI, { osNetworkInterfaces: () => ({ ...interfaces }) });
  expect(netTools.isSameSubnet(host)).toBe(isSame);
});

test("only host names and IP addresses are passed to a program", async () => {
  // One mock serves as both the ping probe and `spawn`, so a single count covers both ways to
  // start a program.
  const started = vi.fn(async () => ({ alive: true, output: "", time: 1, host: "" }));
  Object.assign(bridge.localAPI, { loadPingProbe: async () => started, spawn: started });
  for (const host of ["-f", "a b", "a;id", "$(id)", "", "a\nb"]) {
    await expect(netTools.ping(host)).rejects.toMatchObject({ code: "NET_PING_FAIL" });
    await expect(netTools.traceroute(host)).rejects.toMatchObject({ code: "NET_TRACEROUTE_ERROR" });
    await expect(netTools.dnsLookup(host)).rejects.toMatchObject({ code: "NET_LOOKUP_FAIL" });
  }
  expect(started).not.toHaveBeenCalled();
  // The count was still zero before this loop, so five calls mean one for each accepted name.
  for (const host of ["chat.example.com", "nas_1", "10.0.0.1", "::1", "fe80::1%eth0"]) {
    await netTools.ping(host);
  }
  expect(started).toHaveBeenCalledTimes(5);
});

test("a missing program on this system isn't reported as a problem of the host", async () => {
  // The `syscall` beginning with "spawn" is what marks the program as missing; the message plays
  // no part.
  const failure = Object.assign(new Error("spawn ENOENT"), { syscall: "spawn ping" });
  // Reports the failure as soon as an "error" handler is registered and ignores "data" and
  // "close", so `traceroute` rejects without any output.
  const on = (event: string, tell: (error: Error) => void) => event === "error" && tell(failure);
  Object.assign(bridge.localAPI, {
    loadPingProbe: async () => () => Promise.reject(failure),
    spawn: () => ({ on, stdout: { on }, stderr: { on } }),
  });
  const expected = { extras: { hostname: "nas", isMissing: true } };
  await expect(netTools.ping("nas")).rejects.toMatchObject(expected);
  await expect(netTools.traceroute("nas")).rejects.toMatchObject(expected);
});

test("if a host doesn't reply, the output of ping is shown", async () => {
  // The probe itself succeeds here; `alive: false` alone makes `ping` throw. Its output becomes
  // `detail`, and the host name is added when the error passes through the `catch`.
  const probe = async (host: string) => ({ host, alive: false, output: "100% loss", time: null });
  Object.assign(bridge.localAPI, { loadPingProbe: async () => probe });
  await expect(netTools.ping("nas")).rejects.toMatchObject({
    code: "NET_PING_FAIL",
    message: "nas is dead.",
    extras: { hostname: "nas", detail: "100% loss" },
  });
});
