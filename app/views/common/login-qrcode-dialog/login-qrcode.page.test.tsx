import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { beforeAll, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { zhCN } from "@/lang/zh-cn";
import LoginQRCode from "./login-qrcode";

for (const name of ["log", "warn"] as const) vi.spyOn(console, name).mockReturnValue();
beforeAll(() => lang.change("zh-cn", zhCN));

test("the user can retry after a failure; one token is used while the card is open", async () => {
  setCurrentUser(createUser({ server: "https://a.b", account: "mia" }));
  const ask = vi.spyOn(socket, "sendAndListen").mockRejectedValueOnce(new Error("No line."));
  const reply = SocketMessage.receive({ method: "usergetauthtoken", data: "0a".repeat(32) });
  ask.mockResolvedValue(reply);
  draw(<LoginQRCode />);
  const code = () => stage.querySelector(".front path:last-of-type")?.getAttribute("d");
  await page.getByText(zhCN["qrcode.login.refresh"]).click();
  await expect.poll(code).toBeTruthy();
  await page.getByText(zhCN["mobile.download.tip"]).click();
  await expect.element(page.getByText(zhCN["mobile.download.title"])).toBeVisible();
  await page.getByText(zhCN["mobile.login.tip"]).click();
  await expect.element(page.getByText(zhCN["mobile.login.title"])).toBeVisible();
  expect(ask).toHaveBeenCalledTimes(2);
});
