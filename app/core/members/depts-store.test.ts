import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { createUser, setCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { DeptsStore } from "./depts-store";

vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {}, removeItem: () => {} });
for (const name of ["log", "warn"] as const) vi.spyOn(console, name).mockReturnValue();
vi.spyOn(socket, "isConnected", "get").mockReturnValue(true);
const ask = vi.spyOn(socket, "sendAndListen");

test("callers share one request, and after a reconnect the data is requested again", async () => {
  setCurrentUser(createUser({ server: "https://a.b", account: "me" })).status = "online";
  const store = new DeptsStore();
  store.reset("a");
  ask.mockReturnValue(new Promise(() => {}));
  for (const id of [1, 2]) expect(store.getDeptName(id)).toBe("");
  expect(ask).toHaveBeenCalledOnce();

  store.reset("a");
  ask.mockResolvedValue({ depts: { 1: { name: "Sales" } }, roles: { qa: "Tester" } });
  await store.fetchDeptsTree();
  expect([store.getDeptName("1"), store.getRoleName("qa")]).toEqual(["Sales", "Tester"]);
  expect(ask).toHaveBeenCalledTimes(2);
});
