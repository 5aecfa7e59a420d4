import { expect, test } from "vitest";
import { getPingArguments, readPingTime } from "./ping";

const options = { numeric: false, timeout: 2, min_reply: 2 };

test.each([
  ["linux", ["-c", "2", "-W", "2", "im.example.com"]],
  ["darwin", ["-c", "2", "-W", "2000", "im.example.com"]],
  ["win32", ["-a", "-n", "2", "-w", "2000", "im.example.com"]],
] as const)("the arguments of ping on %s", (platform, args) => {
  expect(getPingArguments("im.example.com", options, platform)).toEqual(args);
  expect(() => getPingArguments("-f", options, platform)).toThrow();
});

test.each([
  ["64 bytes from 10.0.0.1: icmp_seq=1 ttl=64 time=0.4 ms\n64 bytes: ttl=64 time=0.6 ms", 0.5],
  ["来自 10.0.0.1 的回复: 字节=32 时间<1ms TTL=64", 1],
  ["Reply from 10.0.0.9: Destination host unreachable.", null],
])("the reply time is read from the output %j", (output, time) => {
  expect(readPingTime(output)).toBe(time);
});
