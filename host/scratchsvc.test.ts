import { execFileSync } from "node:child_process";
import { test } from "vitest";
import { prepareApplication } from "./testing/application";
test("x", { timeout: 60000 }, async () => {
  const app = await prepareApplication();
  const r = await app.start();
  console.log(await r.run(async (e, url) => { const w = new e.BrowserWindow({ width: 700, height: 500 }); await w.loadURL(url); return w.id; }, app.pageUrl()));
  const out = await r.run(async (e) => {
    const t = performance.now();
    const w = new e.BrowserWindow({ width: 380, height: 200, isHelper: true, show: false } as object);
    const key = (w.webContents as unknown as { titleKey: string }).titleKey;
    await w.loadURL(`data:text/html,<title>${key}</title><body>Hello`);
    const t1 = performance.now();
    w.show();
    await (w as unknown as { xWindow: Promise<number> }).xWindow;
    const t2 = performance.now();
    return [t1 - t, t2 - t, await w.webContents.executeJavaScript("document.body.innerText"), w.id, e.BrowserWindow.getAllWindows().length];
  });
  console.log(out);
  await new Promise((r) => setTimeout(r, 500));
  execFileSync("sh", ["-c", "import -window root /tmp/hostsvc/s.png"], { env: { ...process.env, DISPLAY: app.display } });
  console.log(r.log());
  await app.stop();
});
