import "@/platform/testing/bridge";
import { createRoot } from "react-dom/client";
import { expect, test, vi } from "vitest";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";
import JitsiApp from ".";

test("an unreachable conference server is reported until it responds", async () => {
  lang.change("zh-cn", zhCN);
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const speak = await new Promise<() => void>((resolve) => {
    const frame = new Promise<void>((done) => resolve(done));
    createRoot(document.body.appendChild(document.createElement("div"))).render(
      <JitsiApp frame={frame} />,
    );
  });
  const shows = (text: string) => expect.poll(() => document.body.textContent).toContain(text);
  await shows(lang.string("conference.message.server_connecting"));
  vi.advanceTimersByTime(20_000);
  vi.useRealTimers();
  await shows(lang.string("conference.message.server_error"));
  speak();
  await expect
    .poll(() => document.body.textContent)
    .not.toContain(lang.string("conference.message.server_error"));
});
