import type { Department } from "@dev-server/company/types";
import { type DevServer, startDevServer } from "@dev-server/server";
import { afterAll, beforeAll, expect, test } from "vitest";

let server: DevServer;
beforeAll(async () => {
  server = await startDevServer({ people: 2000 });
});
afterAll(() => server.stop());

const search = (text: string, options: object) =>
  server.actions.ask("mia", "usersearch", [text, options, true]);

test.each([
  ["members by a part of their account", "zhao.m", {}, [10]],
  ["letters without their accents", "huong lan", {}, [25]],
  ["members of a department whose id is given as text", "ann", { dept: "10" }, [56, 63]],
  ["members of a department and its subdepartments", "a+b", { dept: 9 }, [60]],
  ["members of a group", "becker", { chat: "1&2" }, [2]],
  ["nobody in an unknown chat", "becker", { chat: "1&99999" }, []],
  ["exclusions", "becker", { exclude: [2] }, []],
])("a search finds %s", (_, text, options, found) => {
  expect(search(text, options)).toEqual(found);
});

test("people are found by their new names, and deleted people aren't found", () => {
  server.actions.ask("feng.xue", "userupdate", [
    { account: "feng.xue", status: "", realname: "Zoë", gender: "" },
  ]);
  expect(search("zoe", {})).toEqual([50]);
  server.actions.deletePerson("feng.xue");
  expect(search("zoe", {})).toEqual([]);
});

test("a large company has five levels of departments", () => {
  const { depts } = server.actions.ask("mia", "sysgetdepts", undefined) as {
    depts: Record<string, Department>;
  };
  const levelOf = (id: number): number => (id === 0 ? 0 : 1 + levelOf(depts[id]?.parent ?? 0));
  expect(Math.max(...Object.keys(depts).map((id) => levelOf(Number(id))))).toBe(5);
  const sizes = Object.keys(depts).map((id) => {
    const page = { pageID: 1, recPerPage: 1000 };
    const params = [id, page, "", [], true];
    return (server.actions.ask("mia", "usergetlistbydept", params) as number[]).length;
  });
  expect(sizes).toContain(0);
  expect(Math.max(...sizes)).toBeGreaterThan(100);
});
