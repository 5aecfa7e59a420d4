import { writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
} from "@host/testing/application";
import { afterAll, beforeAll, expect, test } from "vitest";

let application: TestApplication;
let app: RunningApplication;
let file = "";

beforeAll(async () => {
  application = await prepareApplication();
  app = await application.start();
  file = join(application.folder, "a picture 图.txt");
  writeFileSync(file, "content");
  await app.run(async ({ BrowserWindow }, url) => {
    const window = new BrowserWindow({ width: 400, height: 300 });
    await window.loadURL(url);
    await window.webContents.executeJavaScript(`
      document.body.innerHTML = "<input type=file id=chosen><div style='height: 200px'>Drop here</div>";
      window.seen = [];
      const report = async (event) => {
        event.preventDefault();
        const [file] = event.target.files ?? event.dataTransfer.files;
        const entry = event.dataTransfer?.items[0].webkitGetAsEntry();
        const text = entry?.isDirectory ? "a folder" : file.text();
        seen.push([event.type, bridge.webUtils.getPathForFile(file), await text]);
      };
      document.addEventListener("change", report);
      document.addEventListener("dragover", (event) => event.preventDefault());
      document.addEventListener("drop", report);
      void 0;
    `);
  }, application.pageUrl("?WIN_NAME=main-1"));
});
afterAll(() => application?.stop());

test.each([
  ["change", "a file", "content"],
  ["drop", "a file", "content"],
  ["drop", "a folder", "a folder"],
])("the page knows its own address: %s of %s", async (kind, what, content) => {
  const path = what === "a file" ? file : application.folder;
  const seen = await app.run(
    async ({ BrowserWindow }, event, source) => {
      type Send = (method: string, params: object) => Promise<{ result: { objectId: string } }>;
      const contents = BrowserWindow.getAllWindows()[0]?.webContents;
      const { page } = contents as unknown as { page: Promise<{ send: Send }> };
      const session = await page;
      if (event === "change") {
        const { result } = await session.send("Runtime.evaluate", { expression: "chosen" });
        const { objectId } = result;
        await session.send("DOM.setFileInputFiles", { objectId, files: [source] });
      } else {
        const data = { items: [], files: [source], dragOperationsMask: 1 };
        for (const type of ["dragEnter", "dragOver", "drop"])
          await session.send("Input.dispatchDragEvent", { type, x: 100, y: 100, data });
      }
      return contents?.executeJavaScript(`(async () => {
        while (seen.length === 0) await new Promise((r) => setTimeout(r, 20));
        return seen.splice(0);
      })()`);
    },
    kind,
    path,
  );
  expect(seen).toEqual([[kind, path, content]]);
});
