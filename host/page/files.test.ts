import { writeFileSync } from "node:fs";
import { join } from "node:path";
import {
  prepareApplication,
  type RunningApplication,
  type TestApplication,
} from "@host/testing/application";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });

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
        seen.push([event.type, bridge.webUtils.getPathForFile(file), await file.text()]);
      };
      document.addEventListener("change", report);
      document.addEventListener("dragover", (event) => event.preventDefault());
      document.addEventListener("drop", report);
      void 0;
    `);
  }, application.pageUrl("?WIN_NAME=main-1"));
});
afterAll(() => application?.stop());

test.each(["change", "drop"])("the page knows where a file lies: %s", async (kind) => {
  const seen = await app.run(
    async ({ BrowserWindow }, event, path) => {
      type Send = (method: string, params: object) => Promise<{ result: { objectId: string } }>;
      const contents = BrowserWindow.getAllWindows()[0]?.webContents;
      const { page } = contents as unknown as { page: Promise<{ send: Send }> };
      const session = await page;
      if (event === "change") {
        const { result } = await session.send("Runtime.evaluate", { expression: "chosen" });
        const { objectId } = result;
        await session.send("DOM.setFileInputFiles", { objectId, files: [path] });
      } else {
        const data = { items: [], files: [path], dragOperationsMask: 1 };
        for (const type of ["dragEnter", "dragOver", "drop"])
          await session.send("Input.dispatchDragEvent", { type, x: 100, y: 100, data });
      }
      return contents?.executeJavaScript(`(async () => {
        while (!seen.some(([kind]) => kind === "${event}")) await new Promise((r) => setTimeout(r, 20));
        return seen.filter(([kind]) => kind === "${event}");
      })()`);
    },
    kind,
    file,
  );
  expect(seen).toEqual([[kind, file, "content"]]);
});
