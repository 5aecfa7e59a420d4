import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { db, type UserDatabase } from "@/core/db";
import { createUser, setCurrentUser } from "@/core/profile";
import { Member } from "@/core/profile/member";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { MembersStore } from "./members-store";

vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {}, removeItem: () => {} });
vi.spyOn(console, "log").mockImplementation(() => {});
vi.spyOn(console, "warn").mockImplementation(() => {});

let store: MembersStore;
let isConnected: boolean;
/** The server's reply to a request for members. By default it contains all of them. */
let answer: (ids: number[]) => Promise<unknown>;
const asked: number[][] = [];
const subscribed: (readonly number[])[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  const user = createUser({ server: "https://a.b", account: "me" });
  setCurrentUser(user);
  user.id = 100_000;
  user.status = "online";
  user.setVersionSupport({ userGetListWithoutBasicParam: true });
  isConnected = true;
  store = new MembersStore("a");
  answer = async (ids) => store.store(ids.map((id) => ({ id, account: `p${id}` })));
  vi.spyOn(socket, "isConnected", "get").mockImplementation(() => isConnected);
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (message) => {
    const [ids] = SocketMessage.create(message).params ?? [];
    asked.push(ids as number[]);
    return answer(ids as number[]) as never;
  });
  vi.spyOn(socket, "subscribeUser").mockImplementation(async (_, ids) => {
    subscribed.push(ids);
    return SocketMessage.create("x");
  });
});
afterEach(() => {
  vi.useRealTimers();
  asked.length = 0;
  subscribed.length = 0;
});

test("members that are requested within a second are fetched together, and all subscribers are notified", async () => {
  const heard = vi.fn();
  store.subscribe([1, 3], heard);
  expect([store.getMember(1), store.getMember(0), store.getMember(Number.NaN)]).toEqual([
    undefined,
    null,
    null,
  ]);
  await vi.advanceTimersByTimeAsync(900);
  store.getMembers([2, 3]);
  await vi.advanceTimersByTimeAsync(999);
  expect(asked).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect([asked, subscribed]).toEqual([[[1, 2, 3]], [[1, 2, 3]]]);
  await vi.advanceTimersByTimeAsync(500);
  expect(heard.mock.calls).toEqual([[[store.getMember(1), store.getMember(3)]]]);
  expect(store.getMember(3)).toMatchObject({ account: "p3", cgid: "100000&3" });
  await vi.advanceTimersByTimeAsync(5000);
  expect(asked).toHaveLength(1);
});

test("members without a saved record are requested without a pause, also after a running request", async () => {
  vi.spyOn(store, "getMembersFromDatabase").mockImplementation(async (ids) =>
    [ids].flat().map((id) => (id === 1 ? new Member({ id }) : null)),
  );
  const heard = vi.fn();
  store.subscribeAny(heard);
  store.getMember(1);
  await vi.advanceTimersByTimeAsync(300);
  expect(asked).toEqual([]);
  let release = () => {};
  answer = (ids) =>
    new Promise((resolve) => {
      release = () => resolve(store.store(ids.map((id) => ({ id }))));
    });
  store.getMember(2);
  await vi.advanceTimersByTimeAsync(200);
  store.getMember(3);
  await vi.advanceTimersByTimeAsync(200);
  expect([asked, heard.mock.calls.length]).toEqual([[[1, 2]], 0]);
  release();
  await vi.advanceTimersByTimeAsync(0);
  expect([asked, heard.mock.calls.length]).toEqual([[[1, 2], [3]], 1]);
});

test("requests and notifications aren't delayed indefinitely by a continuous stream of changes", async () => {
  const heard = vi.fn();
  store.subscribeAny(heard);
  for (let id = 1; id <= 40; id += 1) {
    store.getMember(id);
    store.store({ id: 1000 + id });
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(asked.map((ids) => ids.length)).toEqual([20, 20]);
  expect(heard.mock.calls.length).toBeGreaterThanOrEqual(3);
});

test("thousands of members are fetched in parts, one after the other", async () => {
  let release = () => {};
  answer = (ids) =>
    new Promise((resolve) => {
      release = () => resolve(store.store(ids.map((id) => ({ id }))));
    });
  store.getMembers(Array.from({ length: 2500 }, (_, index) => index + 1));
  await vi.advanceTimersByTimeAsync(1000);
  store.getMember(5000);
  expect(asked.map(({ length }) => length)).toEqual([1000]);
  release();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked.map(({ length }) => length)).toEqual([1000, 1000]);
  release();
  await vi.advanceTimersByTimeAsync(0);
  release();
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked.map(({ length }) => length)).toEqual([1000, 1000, 500, 1]);
});

test("members that are requested while offline are fetched after the next login of the same account", async () => {
  answer = async () => {
    isConnected = false;
    throw new Error("The line is gone.");
  };
  store.getMember(1);
  await vi.advanceTimersByTimeAsync(1000);
  store.getMember(2);
  await vi.advanceTimersByTimeAsync(5000);
  expect(asked).toEqual([[1]]);
  store.reset("a");
  answer = async (ids) => store.store(ids.map((id) => ({ id })));
  isConnected = true;
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked[1]?.toSorted()).toEqual([1, 2]);
  store.renewSubscriptions();
  expect(subscribed.at(-1)?.toSorted()).toEqual([1, 2]);
});

test("a batch that was lost with the connection doesn't block requests after the next login", async () => {
  answer = () => new Promise(() => {});
  store.getMember(1);
  await vi.advanceTimersByTimeAsync(1000);
  store.reset("a");
  answer = async (ids) => store.store(ids.map((id) => ({ id })));
  store.getMember(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toEqual([[1], [1, 2]]);
});

test("a database that can't be read doesn't prevent the login", async () => {
  const table = { bulkGet: () => Promise.reject(new Error("damaged")) };
  vi.spyOn(db, "database", "get").mockReturnValueOnce({ identify: "a" } as UserDatabase);
  vi.spyOn(db, "members", "get").mockReturnValueOnce(table as never);
  store.recordRecentAccess(1);
  await expect(store.loadRecentAccessMembersFromDatabase()).resolves.toBeUndefined();
});

test("after a login, stored members are shown immediately and fetched again", async () => {
  store.store({ id: 1, account: "old" });
  store.reset("a");
  expect(store.getMember(1)?.account).toBe("old");
  await vi.advanceTimersByTimeAsync(1000);
  expect(store.getMember(1)?.account).toBe("p1");
  store.reset("b");
  expect(store.getMember(1)).toBeUndefined();
});

test("after another login of the account, only the members on the screen are fetched again", async () => {
  store.store([{ id: 1 }, { id: 2 }]);
  store.subscribe(2, () => {});
  store.reset("a");
  store.renewSubscriptions();
  await vi.advanceTimersByTimeAsync(1000);
  expect([asked, subscribed]).toEqual([[[2]], [[2]]]);
});

test("members are found by each form of a mention, also after a change of name", () => {
  store.store([
    { id: 1, account: "li", realname: "Li Na" },
    { id: 2, account: "wu", realname: "Li Na" },
  ]);
  const find = (key: string | number) => store.guessMemberInCache(key)?.id;
  expect(["#2", "@#2", 2, "@li", "Li Na", "nobody", "#9"].map(find)).toEqual([
    2,
    2,
    2,
    1,
    1,
    undefined,
    undefined,
  ]);
  store.store({ id: 1, account: "li", realname: "Wang Na" });
  expect(["Li Na", "@Wang Na"].map(find)).toEqual([2, 1]);
});

test("a search returns cached members first, and fetches the others", async () => {
  store.store({ id: 3 });
  const page = { pageID: 1, recPerPage: 20 };
  vi.spyOn(socket, "sendAndListen").mockImplementationOnce(
    async () => ({ data: [1, 3], pager: page }) as never,
  );
  const { list, pager } = await store.searchFromRemote("li", { pager: page });
  expect([list.map(({ id }) => id), pager]).toEqual([[3, 1], page]);
  vi.spyOn(socket, "sendAndListen").mockImplementationOnce(async () => ({}) as never);
  expect(await store.searchFromRemote("li")).toEqual([]);
});
