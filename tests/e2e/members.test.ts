/** Members, departments, updates and the network check, with the development server. */
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { makeZip } from "@dev-server/files/zip";
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";

const PASSWORD = "tavrix";
const maker = generateKeyPairSync("ed25519");

let application: Application;
let page: Page;
let server: DevServer;
let script: string;

async function openPage(): Promise<void> {
  await loadIntoPage(page, script);
  await page.evaluate(() => testPage.ready);
}

/** Adds an empty file as updater: it must exist, but these tests never run it. */
function addUpdater(bin: string): void {
  // `bin` is a link to a folder that all test installations share.
  rmSync(bin, { recursive: true });
  mkdirSync(bin);
  writeFileSync(join(bin, "updater.linux64"), "");
}

const logIn = (account = "mia") =>
  page.evaluate((info) => testPage.outcomeOf(testPage.login(info)), {
    server: server.address,
    account,
    authKey: PASSWORD,
    rememberMe: true,
  });

beforeAll(async () => {
  script = await bundleForPage("tests/e2e/harness/members-page.ts");
  server = await startDevServer({ host: ownAddress, people: 50_000 });
  const publicKey = maker.publicKey.export({ type: "spki", format: "pem" });
  application = await startApplication({
    env: { BROWSER_URL_PARAMS: "ENTRY=blank" },
    config: { system: { "updater.publicKey": publicKey } },
  });
  addUpdater(join(application.folder, "installation", "bin"));
  page = await application.page();
  await openPage();
});
afterAll(async () => {
  expect(server?.control.wrong()).toEqual([]);
  await application?.stop();
  await server?.stop();
});
beforeEach(() => {
  server.control.rules.clear();
  server.control.forget();
});

test("the names and statuses of thousands of members are loaded, also after a lost connection", async () => {
  expect(await logIn()).toEqual({ account: "mia" });
  await page.evaluate(() => {
    const ids = Array.from({ length: 2500 }, (_, index) => 40_000 + index);
    peoplePage.membersStore.getMembers(ids);
  });
  const countNamed = () =>
    page.evaluate(
      () =>
        peoplePage.membersStore.filter(({ id, realname }) => id >= 40_000 && realname !== "")
          .length,
    );
  await waitFor("all names", async () => (await countNamed()) === 2500);
  expect(server.control.arrived("usergetlist")).toHaveLength(3);

  const account = await page.evaluate(
    () => peoplePage.membersStore.getMember(41_000)?.account ?? "",
  );
  const showStatus = async (status: string) => {
    const heard = page.evaluate(
      () =>
        new Promise((resolve) => {
          const id = peoplePage.membersStore.subscribe(41_000, ({ statusName }) => {
            peoplePage.membersStore.unsubscribe(id);
            resolve(statusName);
          });
        }),
    );
    server.actions.setStatus(account, status);
    return heard;
  };
  expect(await showStatus("meeting")).toBe("meeting");
  server.actions.cut();
  await waitFor("the lost line", () => page.evaluate(() => !testPage.socket.isConnected));
  await page.evaluate(() => testPage.reconnect());
  await waitFor("the new subscription", () => server.control.arrived("usersubscribe").length > 3);
  expect(await showStatus("busy")).toBe("busy");
});

test("known members are available at the next start before the server replies", async () => {
  await page.evaluate(() => peoplePage.membersStore.saveMembersToDatabase());
  await Promise.all([
    page.waitForEvent("load"),
    page.evaluate(() => shellAPI.currentWindow.reload()).catch(() => {}),
  ]);
  await openPage();
  server.control.rules.add({ on: "usergetlist", do: "fail" });
  expect(await logIn()).toEqual({ account: "mia" });
  const [name, me, row] = await page.evaluate(async () => {
    const { membersStore } = peoplePage;
    const member = await membersStore.asyncGetMember(41_000);
    await membersStore.saveMembersToDatabase();
    const { user } = testPage.profile;
    return [member?.realname, user?.account, await testPage.db.members?.get(user?.id ?? 0)];
  });
  expect(name).not.toBe("");
  expect(row).toMatchObject({ account: me });
  // The row must not contain the user's secrets.
  expect(Object.keys(row ?? {}).filter((field) => /key|token|config|server/i.test(field))).toEqual(
    [],
  );
});

test("departments load at the first access, and a cycle among them has no effect", async () => {
  const treeOf = () =>
    page.evaluate(async () => {
      const tree = await peoplePage.deptsStore.fetchDeptsTree();
      return tree?.map(({ id, children }) => [id, children?.length ?? 0]);
    });
  const depts = { 1: { name: "A", parent: 2 }, 2: { name: "B", parent: 1 }, 3: { parent: 2 } };
  server.control.rules.add({ on: "sysgetdepts", do: "data", data: { depts }, times: 1 });
  expect(await treeOf()).toEqual([
    [1, 0],
    [2, 1],
  ]);
  expect(await logIn()).toEqual({ account: "mia" });
  expect(await treeOf()).toEqual([
    [1, 0],
    [2, 4],
    [6, 2],
    [9, 3],
    [13, 0],
    [15, 100],
    [16, 0],
    [17, 0],
  ]);
  const members = await page.evaluate(() =>
    peoplePage.fetchMembersListOfDept(3, { pageID: 2, recPerPage: 10 }),
  );
  expect(members.data).toHaveLength(10);
  expect(members.pager).toMatchObject({ pageID: 2, recPerPage: 10 });
});

test("a network check without findings doesn't leave its login behind", async () => {
  await page.evaluate(() => testPage.logout());
  await waitFor("the logout", () => page.evaluate(() => !testPage.socket.isConnected));
  const { results, told, isConnected } = await page.evaluate(
    async ([address = "", authKey]) => {
      testPage.told.length = 0;
      const info = { server: address, account: "tom", authKey };
      const found = await peoplePage.diagnoseNetwork(info);
      const { isConnected } = testPage.socket;
      return {
        results: found.map(({ type, detail }) => [type, detail]),
        told: testPage.told,
        isConnected,
      };
    },
    [server.address, PASSWORD],
  );
  expect(results.map(([type]) => type)).toEqual(["info", "success"]);
  expect(told.filter(([name]) => name === "login")).toEqual([]);
  expect(isConnected).toBe(false);
  expect(await page.evaluate(() => testPage.getAllUsersFromStore())).not.toHaveProperty([
    `tom@${ownAddress}__${server.port}`,
  ]);
});

test("the report of a failed login names the reason and contains no key", async () => {
  server.control.refuseLogins(500, "Internal error");
  const results = await page.evaluate(
    async ([address = "", authKey]) => {
      const info = { server: address, account: "mia", authKey };
      const found = await peoplePage.diagnoseNetwork(info);
      return found.map(({ code, message, detail }) => ({ code, message, detail }));
    },
    [server.address, PASSWORD],
  );
  server.control.allowLogins();
  expect(results.at(1)).toMatchObject({ code: "HTTP_STATUS_500" });
  const digest = createHash("md5").update(PASSWORD).digest("hex");
  expect(JSON.stringify(results)).not.toContain(digest);
});

test("a required update ends the login; only a complete package with a valid signature is installed", async () => {
  const good = makeZip([{ name: "tavrix/program", content: "new" }]);
  const packages = [
    { content: good, signer: generateKeyPairSync("ed25519") },
    { content: Buffer.from("no archive"), signer: maker },
    { content: good, signer: maker },
  ];
  let [current] = packages;
  const downloads = createServer((request, response) => {
    if (!request.url?.endsWith(".sig")) current = packages.shift();
    const { content = good, signer = maker } = current ?? {};
    const digest = createHash("sha256").update(content).digest();
    response.end(request.url?.endsWith(".sig") ? sign(null, digest, signer.privateKey) : content);
  }).listen(0, "127.0.0.1");
  await once(downloads, "listening");
  const address = `http://127.0.0.1:${(downloads.address() as AddressInfo).port}/new.zip`;
  server.control.serverInfo = {
    clientUpdate: { version: "99.0", strategy: "force", downloads: { linux64: address } },
  };
  expect(await logIn()).toMatchObject({ code: "CLIENT_REQUIRE_UPDATE" });
  const download = () =>
    page.evaluate(
      () =>
        new Promise((resolve) => {
          const listener = peoplePage.onUpdaterStatusChanged(({ status, message }) => {
            if (status === "downloading") return;
            testPage.events.off(listener);
            resolve([status, message]);
          });
          peoplePage.downloadNewVersion();
        }),
    );
  const textOf = (code: string) => page.evaluate((key) => testPage.lang.error(key), code);
  expect(await download()).toEqual(["downloadFail", await textOf("UPDATER_SIGNATURE_ERROR")]);
  expect(await download()).toEqual(["downloadFail", await textOf("UPDATER_UNZIP_ERROR")]);
  expect(await download()).toEqual(["downloaded", expect.any(String)]);
  downloads.closeAllConnections();
  downloads.close();
  server.control.serverInfo = {};
  expect(await logIn()).toEqual({ account: "mia" });
});
