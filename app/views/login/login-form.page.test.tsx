import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { onUserLogin, setCurrentUser } from "@/core/profile";
import { AUTH_PASSWORD_FLAG, AUTH_TOKEN_FLAG } from "@/core/profile/auth-key";
import { User } from "@/core/profile/user";
import { getLastUserFromStore, saveUserToStore } from "@/core/profile/user-store";
import { login, logout } from "@/core/server";
import "@/style/index.css";
import "./login.css";
import LoginForm from "./login-form";

for (const name of ["log", "warn", "error"] as const) vi.spyOn(console, name).mockReturnValue();

const keyOf = (account: string) => `${AUTH_PASSWORD_FLAG}${account.padEnd(32, "0")}`;

const field = (name: string) => {
  const input = stage.querySelector<HTMLInputElement>(`[name=${name}]`);
  if (!input) throw new Error(`There is no ${name}.`);
  return input;
};

/** Clicks with a real mouse, because a disabled field could cover its button. */
const clickBeside = (name: string) =>
  userEvent.click(field(name).parentElement?.querySelector(".addon .btn") ?? stage);

const button = () => stage.querySelector<HTMLElement>("#loginBtn");

/** Answers the login request that is being sent. */
let answer: ((response: Response) => void) | undefined;
const whenAsked = () => vi.waitUntil(() => answer);
const refuse = async (status = 401) => (await whenAsked())(new Response("", { status }));

beforeEach(() => {
  localStorage.clear();
  answer = undefined;
  for (const account of ["dea", "abe"]) {
    const server = "https://chat.example";
    const switches = { rememberMe: true, autoLogin: true };
    const user = new User({ server, account, authKey: keyOf(account), ...switches });
    saveUserToStore(user);
    // The last account is that of another window.
    if (account === "dea") setCurrentUser(user);
  }
  vi.spyOn(window, "fetch").mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  draw(<LoginForm />);
});

test("only the first form of a page logs in automatically, not the one after a logout", async () => {
  expect(field("account").disabled).toBe(true);
  // Keeps the key, unlike a refusal of the login itself.
  vi.mocked(fetch).mockResolvedValue(new Response("", { status: 503 }));
  await refuse(503);
  await expect.poll(() => field("account").disabled).toBe(false);
  draw(null);
  draw(<LoginForm />);
  expect(field("account").disabled).toBe(false);
});

test("a refused key isn't offered for its account again", async () => {
  expect(field("account").value).toBe("dea");
  button()?.click();
  await refuse();
  await expect.poll(() => field("password").value).toBe("");
  await userEvent.fill(field("account"), "ab");
  await userEvent.fill(field("account"), "dea");
  expect(field("password").value).toBe("");
  await userEvent.fill(field("account"), "abe");
  expect(field("password").value).toBe(keyOf("abe"));
});

test("if the server refuses the saved key outside the form, too, one types into the password field", async () => {
  const user = setCurrentUser(new User(getLastUserFromStore()));
  login(user).catch(() => {});
  await refuse();
  await expect.poll(() => document.activeElement).toBe(field("password"));
  expect(field("password").value).toBe("");
  draw(null);
  draw(<LoginForm />);
  expect(document.activeElement).toBe(field("password"));
});

test("selecting another account cancels the running login, and its reply is ignored", async () => {
  button()?.click();
  await vi.waitFor(() => expect(field("account").disabled).toBe(true));
  await clickBeside("account");
  await page.getByText("@abe").click();
  await expect.poll(() => field("account").value).toBe("abe");
  expect(field("account").disabled).toBe(false);
  const ended = new Promise((resolve) => onUserLogin(resolve));
  await refuse();
  await ended;
  // The form would show an error before the page is idle.
  await new Promise((resolve) => requestIdleCallback(resolve));
  expect(field("password").value).toBe(keyOf("abe"));
  expect(stage.querySelector("[role=alert]")).toBeNull();
});

test("a saved login can be deleted, but not by Tab and Enter", async () => {
  const token = { server: "https://chat.example", account: "kim", authKey: `${AUTH_TOKEN_FLAG}1` };
  saveUserToStore(setCurrentUser(new User({ ...token, rememberMe: true })));
  draw(null);
  draw(<LoginForm />);
  expect(field("password").disabled).toBe(true);
  field("account").focus();
  await userEvent.tab();
  expect(document.activeElement).toBe(button());
  await clickBeside("password");
  expect(field("password").value).toBe("");
  expect(getLastUserFromStore()).toMatchObject({ account: "kim" });
  expect(getLastUserFromStore()?.authKey).toBeUndefined();
  await expect.poll(() => document.activeElement).toBe(field("password"));
});

test("logins that are no longer wanted aren't used at the next start, even if the user quits now", async () => {
  await userEvent.fill(field("account"), "abe");
  await userEvent.click(page.getByRole("checkbox").last());
  expect(getLastUserFromStore()).toMatchObject({ autoLogin: false, authKey: keyOf("abe") });
  await userEvent.click(page.getByRole("checkbox").first());
  expect(getLastUserFromStore()).toMatchObject({ account: "abe", rememberMe: false });
  expect(getLastUserFromStore()?.authKey).toBeUndefined();
});

test("logging out during the login doesn't show an error", async () => {
  field("password").focus();
  button()?.click();
  await vi.waitFor(() => expect(field("account").disabled).toBe(true));
  expect(document.activeElement).toBe(button());
  await whenAsked();
  void logout();
  await refuse();
  await expect.poll(() => field("account").disabled).toBe(false);
  expect(stage.querySelector("[role=alert]")).toBeNull();
  expect(document.activeElement).toBe(field("password"));
});

test("Tab goes from the typed account to the password", async () => {
  await userEvent.fill(field("account"), "somebody");
  await userEvent.tab();
  expect(document.activeElement).toBe(field("password"));
});
