import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { executeCommandLine } from "@/core/commander";
import { initLang } from "@/core/lang";
import platform from "@/platform";
import "./register-commands";

vi.spyOn(console, "log").mockReturnValue();

const address = "https://wiki.example/a?b=c";
const written = encodeURIComponent(address);

test.each([
  [`openUrlInBrowser/${written}`, [[address]]],
  [`openUrlInBrowser//?url=${written}`, [[address]]],
  [`openUrlInBrowser/?url=${written}`, [[address]]],
  ["openUrlInBrowser/?size=lg", []],
])("%s opens its address", async (line, opened) => {
  const openExternal = vi.fn().mockResolvedValue(undefined);
  Object.assign(platform.modules.ui, { openExternal });
  expect(await executeCommandLine(line)).toBe(opened.length > 0);
  expect(openExternal.mock.calls).toEqual(opened);
});

test("an error is shown if no program can open a link", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  await initLang();
  const openExternal = vi.fn().mockRejectedValue(new Error("No program."));
  Object.assign(platform.modules.ui, { openExternal });
  await executeCommandLine(`openUrlInBrowser/${written}`);
  await vi.waitFor(() => expect(document.body.textContent).toContain("无法打开此链接"));
});
