import "@/platform/testing/bridge";
import { beforeEach, expect, test, vi } from "vitest";
import config from "@/config";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import type { ClientUpdate } from "@/core/profile/user";
import { zhCN } from "@/lang/zh-cn";
import platform from "@/platform";
import {
  checkClientUpdateInfo,
  downloadNewVersion,
  getUpdaterStatus,
  notifyMeNextTime,
  onUpdaterStatusChanged,
  quitAndInstall,
  skipNewVersion,
  type UpdaterStatus,
} from ".";

for (const name of ["log", "error", "warn"] as const)
  vi.spyOn(console, name).mockImplementation(() => {});
lang.change("zh-cn", zhCN);

interface Download {
  report(progress: number): void;
  succeed(folder: string): void;
  fail(error: Error): void;
}
const downloads: Download[] = [];
const install = vi.fn();
Object.assign(platform.modules, {
  autoUpdater: {
    quitAndInstall: install,
    downloadNewVersion: (_: unknown, __: unknown, report: Download["report"]) =>
      new Promise((succeed, fail) => downloads.push({ report, succeed, fail })),
  },
});

const packages = { linux64: "https://a.b/tavrix.zip" };
const logIn = (clientUpdate?: ClientUpdate, account = "mia") => {
  const user = createUser({ server: "https://a.b", account });
  user.clientUpdate = clientUpdate;
  setCurrentUser(user);
  checkClientUpdateInfo(user);
  return user;
};

beforeEach(() => {
  logIn(undefined, "nobody");
  downloads.length = 0;
});

test.each<[string, ClientUpdate | undefined, Partial<UpdaterStatus>]>([
  ["nothing", undefined, { needUpdate: false, message: zhCN["update.message.alreadyNew"] }],
  [
    "a loose version",
    { version: "V99.1" },
    { newVersion: "99.1.0", needUpdateOptional: true, needUpdateForce: false },
  ],
  ["this very version", { version: config.pkg.version, strategy: "force" }, { needUpdate: false }],
  ["a word", { version: "newest" }, { newVersion: false, needUpdate: false }],
  [
    "a must",
    { version: "99", strategy: "force", downloads: packages },
    {
      needUpdateForce: true,
      needUpdateOptional: false,
      downloadFileID: "linux64",
      downloadUrl: packages.linux64,
    },
  ],
])("the server offers %s", (_, offer, expected) => {
  logIn(offer);
  expect(getUpdaterStatus()).toMatchObject(expected);
});

test("a download reports its progress, continues after a reconnect, and is installed", async () => {
  const told: [string, number, string][] = [];
  onUpdaterStatusChanged(({ status, progress, message }) => told.push([status, progress, message]));
  const offer = { version: "99", downloads: packages };
  logIn(offer);
  expect(downloadNewVersion()).toBe(downloadNewVersion());
  const [download] = downloads;
  for (const progress of [0.005, 0.0105, 0.05, 0.92]) download?.report(progress);
  logIn(offer);
  downloadNewVersion();
  const installation = quitAndInstall();
  download?.succeed("/tmp/new");
  await installation;
  expect(downloads).toHaveLength(1);
  expect(told).toEqual([
    ["downloading", 0.001, zhCN["update.message.downloading"]],
    ["downloading", 0.05, zhCN["update.message.downloading"]],
    ["downloading", 0.92, zhCN["update.message.unziping"]],
    ["downloaded", 1, zhCN["update.message.downloaded"]],
  ]);
  expect(install.mock.lastCall).toMatchObject([
    { downloadedPath: "/tmp/new", downloadFileID: "linux64" },
  ]);
});

test("a failed download can be repeated, and one of another account is ignored", async () => {
  const offer = { version: "98", downloads: packages };
  logIn(offer);
  downloadNewVersion();
  downloads[0]?.fail(new Error("The disk is full."));
  await vi.waitFor(() => expect(getUpdaterStatus().status).toBe("downloadFail"));
  expect(getUpdaterStatus().message).toContain("The disk is full.");
  downloadNewVersion();
  logIn(offer, "tom");
  downloads[1]?.succeed("/tmp/new");
  await Promise.resolve();
  expect(getUpdaterStatus().status).toBe("ready");
  logIn({ version: "98" });
  expect(downloadNewVersion()).toMatchObject({
    status: "downloadFail",
    message: zhCN["update.message.downloadUrlNotAvailable"],
  });
});

test("a version can be skipped unless the server requires it", () => {
  const offer = { version: "97.2" };
  const user = logIn(offer);
  expect(skipNewVersion(user)).toBe(true);
  checkClientUpdateInfo(user);
  expect(getUpdaterStatus().skipped).toBe(true);
  expect(notifyMeNextTime(user)).toBe(true);
  checkClientUpdateInfo(user);
  expect(getUpdaterStatus().skipped).toBe(false);
  expect(skipNewVersion(logIn({ ...offer, strategy: "force" }))).toBe(false);
});
