import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { lang } from "@/core/lang";
import { createUser, emitUserLoginEvent, setCurrentUser } from "@/core/profile";
import { logout } from "@/core/server";
import { startSessionNotices } from "./session-notices";

for (const name of ["log", "warn", "error"] as const) vi.spyOn(console, name).mockReturnValue();
startSessionNotices();
lang.change("en", { "login.retry": "Log in again" });

test.each([
  ["shows a message if it fails", false, /401/],
  ["shows nothing if somebody else has logged in or out in the meantime", true, /^$/],
])("logging in again after being logged out by the server %s", async (_, isOvertaken, told) => {
  const user = setCurrentUser(createUser({ server: "https://a.b", account: "mai", authKey: "x" }));
  const ask = vi.spyOn(window, "fetch").mockImplementation(async () => {
    if (isOvertaken) await logout();
    return new Response("", { status: 401 });
  });
  emitUserLoginEvent("logout", user, undefined, "USER_KICKOFF_1", false);
  await page.getByText("Log in again").click();
  await vi.waitFor(() => expect(ask).toHaveBeenCalled());
  await expect.poll(() => document.querySelector(".messager")?.textContent ?? "").toMatch(told);
});
