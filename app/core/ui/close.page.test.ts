import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { createUser, setCurrentUser } from "@/core/profile";
import { getUserFromStore } from "@/core/profile/user-store";
import platform from "@/platform";

vi.spyOn(console, "log").mockReturnValue();

const setWindowBeforeCloseHandler = vi.fn();
const setWindowRequestCloseHandler = vi.fn();
const showQuitConfirmDialog = vi.fn();
Object.assign(platform.modules, {
  ui: { setWindowBeforeCloseHandler, setWindowRequestCloseHandler, showQuitConfirmDialog },
});
await import("./close");

test("closing the window saves who is logged in, not whom the form has tried", async () => {
  const [finishSession] = setWindowBeforeCloseHandler.mock.lastCall ?? [];

  const user = setCurrentUser(createUser({ server: "a.b", account: "mai", authKey: "tavrxi" }));
  await finishSession();
  expect(getUserFromStore(user.identify)).toBeUndefined();
  user.status = "disconnect";
  await finishSession();
  expect(getUserFromStore(user.identify)).toMatchObject({ account: "mai" });
});

test("who presses the close button again is asked once, until they have answered", async () => {
  const [requestClose] = setWindowRequestCloseHandler.mock.lastCall ?? [];
  const user = setCurrentUser(createUser({ server: "a.b", account: "mai" }));
  user.status = "online";
  let answer = (): void => {};
  showQuitConfirmDialog.mockImplementation(
    () =>
      new Promise<void>((resolve) => {
        answer = resolve;
      }),
  );
  expect([requestClose("close"), requestClose("close")]).toEqual([false, false]);
  expect(showQuitConfirmDialog).toHaveBeenCalledTimes(1);
  answer();
  await vi.waitFor(() => {
    requestClose("close");
    expect(showQuitConfirmDialog).toHaveBeenCalledTimes(2);
  });
});
