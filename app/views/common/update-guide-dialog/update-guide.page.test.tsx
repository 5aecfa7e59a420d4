import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import type { ClientUpdate, User } from "@/core/profile/user";
import { checkClientUpdateInfo } from "@/core/updater";
import { zhCN } from "@/lang/zh-cn";
import platform from "@/platform";
import UpdateGuide from "./update-guide";

for (const name of ["log", "error", "warn"] as const)
  vi.spyOn(console, name).mockImplementation(() => {});
beforeAll(() => lang.change("zh-cn", zhCN));

let finish: { succeed(folder: string): void; fail(error: Error): void } | undefined;
const install = vi.fn(async () => {});
Object.assign(platform.modules, {
  autoUpdater: {
    quitAndInstall: install,
    downloadNewVersion: (_: unknown, __: unknown, report: (progress: number) => void) => {
      report(0.42);
      return new Promise((succeed, fail) => {
        finish = { succeed, fail };
      });
    },
  },
});

let count = 0;
/** Logs in a new user for whom an update is available. */
function offer(update: ClientUpdate): User {
  const user = setCurrentUser(createUser({ server: "https://a.b", account: `mia${count++}` }));
  user.clientUpdate = {
    version: "99.0.0",
    downloads: { linux64: "https://a.b/99.zip" },
    ...update,
  };
  checkClientUpdateInfo(user);
  return user;
}

const buttons = () => [...stage.querySelectorAll(".btn")].map(({ textContent }) => textContent);
const press = (key: keyof typeof zhCN) => page.getByText(zhCN[key], { exact: true }).click();

test("a required update starts automatically, can be retried, and ends with a restart", async () => {
  offer({ strategy: "force" });
  draw(<UpdateGuide />);
  await expect.element(page.getByText("42% ")).toBeVisible();
  expect(buttons()).toEqual([]);
  finish?.fail(new Error("The line was cut."));
  await expect.element(page.getByRole("alert")).toHaveTextContent("The line was cut.");
  expect(buttons()).toEqual([zhCN["update.retryUpdate"]]);
  await press("update.retryUpdate");
  await expect.element(page.getByText("42% ")).toBeVisible();
  finish?.succeed("/tmp/99");
  await press("update.restartToCompleteUpdate");
  await expect.poll(() => install.mock.calls.length).toBe(1);
});

test("an optional update can be postponed at each step", async () => {
  const user = offer({});
  const close = vi.fn();
  draw(<UpdateGuide onRequestClose={close} />);
  await press("update.skipThisVersion");
  expect(user.config.skippedVersion).toBe("99.0.0");
  await press("update.notifyMeNextTime");
  expect(user.config.skippedVersion).toBeUndefined();
  await press("update.updateNow");
  await press("update.closeAndDownloadInBackground");
  finish?.succeed("/tmp/99");
  await press("common.close");
  expect(close).toHaveBeenCalledTimes(4);
});

test("the release notes have no other actions", async () => {
  offer({ readme: '# New\n<img src="x:" onerror="alert(1)"><form action="//a.b"><input></form>' });
  draw(<UpdateGuide />);
  await page.getByText("99.0").last().click();
  await expect.element(page.getByRole("heading", { name: "New", exact: true })).toBeVisible();
  expect(stage.querySelectorAll("form, [onerror]")).toHaveLength(0);
});
