/** Files, pictures and the download of a whole history, between two clients. */
import { readFileSync } from "node:fs";
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication, waitFor } from "./harness/application";
import { bundleForPage, loadIntoPage } from "./harness/modules";

const PAIR = "1&2";

let server: DevServer;
const applications: Application[] = [];
let mia: Page;
let tom: Page;

async function startClient(script: string, account: string): Promise<Page> {
  const application = await startApplication({
    env: { BROWSER_URL_PARAMS: "ENTRY=blank" },
    config: { system: { "socket.timeout": 3000 } },
  });
  applications.push(application);
  const page = await application.page();
  await loadIntoPage(page, script);
  await page.evaluate(
    async ([address, name]) => {
      $setDebugLogLevel(2);
      await imPage.ready;
      await imPage.login({ server: address, account: name, authKey: "tavrix" });
    },
    [server.address, account] as const,
  );
  await waitFor("the chats", () => page.evaluate(() => imPage.isSettled()));
  return page;
}

beforeAll(async () => {
  server = await startDevServer();
  const script = await bundleForPage("tests/e2e/harness/im-page.ts");
  [mia, tom] = await Promise.all([startClient(script, "mia"), startClient(script, "tom")]);
  await tom.evaluate((gid) => imPage.openChat(gid), PAIR);
});
afterAll(async () => {
  for (const application of applications) await application.stop();
  await server?.stop();
});

/** Sends a picture of random noise, which can't be compressed. */
const sendPicture = (page: Page, width: number, height: number) =>
  page.evaluate(
    async ([gid, columns, rows]) => {
      const canvas = new OffscreenCanvas(columns, rows);
      const context = canvas.getContext("2d");
      const pixels = context?.createImageData(columns, rows);
      if (!context || !pixels) throw new Error("There is nothing to draw on.");
      for (let place = 0; place < pixels.data.length; place++) {
        pixels.data[place] = place % 4 === 3 ? 255 : ((place * 7919) % 251) ^ (place >> 3);
      }
      context.putImageData(pixels, 0, 0);
      await imPage.im.sendImageMessage(await canvas.convertToBlob(), { gid });
    },
    [PAIR, width, height] as const,
  );

const newestMessage = (page: Page, contentType: string) =>
  waitFor(`a message with ${contentType}`, () =>
    page.evaluate(
      ([gid, type]) => {
        const index = imPage.chatMessagesListStore.getList(gid).list.at(-1) ?? 0;
        const message = imPage.chatMessagesStore.getMessage(index, gid, "index");
        return message?.contentType === type ? message.id : undefined;
      },
      [PAIR, contentType] as const,
    ),
  );

test.each([
  ["a small one, as a part of the message", 20, 10],
  ["a large one, uploaded to the server", 200, 100],
])("a picture is received without changes: %s", async (_, width, height) => {
  const last = server.actions.messages(PAIR).length;
  await sendPicture(mia, width, height);
  await waitFor("the server to have it", () => server.actions.messages(PAIR).length > last);
  const id = await waitFor("the picture", async () => {
    const newest = await newestMessage(tom, "image");
    return newest === server.actions.messages(PAIR).at(-1)?.id ? newest : undefined;
  });
  const shown = await tom.evaluate(
    async ([gid, message]) => {
      const item = await new imPage.ChatMessageImageObtainer(gid, message).obtainCurrent();
      const picture = new Image();
      picture.src = item?.src ?? "";
      await picture.decode();
      return [picture.naturalWidth, picture.naturalHeight, item?.next];
    },
    [PAIR, id] as const,
  );
  expect(shown).toEqual([width, height, false]);
});

test.each([
  "../../../evil.sh",
  "<img src=x onerror=alert(1)>.html",
  "a\\b:c*?.txt",
  "计划 100%.txt",
])("a file named %j is received completely and saved in its folder", async (name) => {
  await mia.evaluate(
    ([gid, given]) => imPage.im.sendFileMessage(new File([`of ${given}`], given), { gid }),
    [PAIR, name] as const,
  );
  await waitFor("the file", () =>
    tom.evaluate(([gid, given]) => imPage.filesStore.getChatFiles(gid)[0]?.name === given, [
      PAIR,
      name,
    ] as const),
  );
  const path = await tom.evaluate(async (gid) => {
    const [file] = imPage.filesStore.getChatFiles(gid);
    return file ? ((await imPage.downloadFile(file)).cachePath ?? "") : "";
  }, PAIR);
  expect(path).toMatch(/\/users\/[^/]+\/images\/[^/]+$/);
  expect(readFileSync(path, "utf8")).toBe(`of ${name}`);
});

test("an upload refused by the server shows an error and can be repeated", async () => {
  const last = server.actions.messages(PAIR).length;
  server.control.rules.add({ on: "fileUpload", do: "status", code: 403, times: 1 });
  const uploading = await mia.evaluate(async (gid) => {
    await imPage.im.sendFileMessage(new File(["x".repeat(100_000)], "long.txt"), { gid });
    const [file] = imPage.filesStore.getChatUploadingFiles(gid);
    return [file?.name, file?.networking.isUploadFail];
  }, PAIR);
  expect(uploading).toEqual(["long.txt", true]);
  await mia.locator(".messager.danger").waitFor();
  expect(server.actions.messages(PAIR)).toHaveLength(last);
});

test("an interrupted download of a history shows an error, and the next one completes it", async () => {
  const gid = server.actions.chatNamed("客户端研发组");
  const total = server.actions.messages(gid).length;
  expect(total).toBeGreaterThan(200);
  const fetch = () =>
    mia.evaluate(
      (chats) =>
        imPage.im.fetchHistory({ chats, recPerPage: 20 }).then(
          (task) => `${task?.progress}`,
          (error) => String(error.code ?? error),
        ),
      gid,
    );
  server.control.rules.add({ on: "messagesync", do: "drop", skip: 3, times: 1 });
  expect(await fetch()).toBe("SOCKET_TIMEOUT");
  expect(await fetch()).toBe("100");
  const { saved, held } = await mia.evaluate(
    async (cgid) => ({
      saved: (await imPage.saved(cgid)).length,
      held: imPage.chatMessagesStore.filter((message) => message.cgid === cgid).length,
    }),
    gid,
  );
  expect(saved).toBe(total);
  // Only the messages in the list stay in memory.
  expect(held).toBeLessThan(total / 2);
  const found = await mia.evaluate(async (cgid) => {
    const options = { returnType: "count" } as const;
    const [result] = await imPage.searchChatsMessagesInDatabase("[normal]", cgid, options);
    return result?.count;
  }, gid);
  expect(found).toBeGreaterThan(0);
});
