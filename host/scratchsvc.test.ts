import { execFileSync } from "node:child_process";
import { writeFileSync } from "node:fs";
import { test } from "vitest";
import { prepareApplication } from "./testing/application";

const log = (x: unknown) =>
  writeFileSync("/tmp/hostsvc/log", `${typeof x === "string" ? x : JSON.stringify(x)}\n`, {
    flag: "a",
  });
test("x", { timeout: 60000 }, async () => {
  const app = await prepareApplication();
  const r = await app.start();
  const sh = (c: string) =>
    execFileSync("sh", ["-c", c], { env: { ...process.env, DISPLAY: app.display } }).toString();
  const sleep = (n: number) => new Promise((x) => setTimeout(x, n));
  try {
    await r.run(async (e, url) => {
      const w = new e.BrowserWindow({ width: 700, height: 500, x: 100, y: 100, frame: false });
      await w.loadURL(url);
      w.webContents.on("context-menu", (_e, p) => {
        e.Menu.buildFromTemplate([
          { label: "Window: main-1", enabled: false },
          { role: "undo", label: "撤销" },
          { type: "separator" },
          { role: "cut" },
          { role: "copy" },
          { role: "paste", label: "粘贴" },
          { type: "separator" },
          { role: "selectAll" },
          { type: "checkbox", label: "仅管理员", checked: true },
          {
            label: "More",
            submenu: [{ label: "One", click: () => console.log("ONE") }, { label: "Two" }],
          },
        ]).popup({ window: w });
      });
    }, app.pageUrl());
    await sleep(500);
    sh(
      "xdotool mousemove 200 120 click 1 sleep 0.2 click 3 sleep 0.5 key Up key Right; sleep 0.5; import -window root /tmp/hostsvc/s.png; xdotool key Return; sleep 0.2; xdotool mousemove 200 120 click 3; sleep 0.3; xdotool key Up Up Up Return; sleep 0.3; xdotool type hello; sleep 0.3; ",
    );
    log(
      await r.run((e) =>
        e.BrowserWindow.getAllWindows()[0]?.webContents.executeJavaScript(
          "document.querySelector('textarea').value + document.body.innerHTML",
        ),
      ),
    );
    await r.run((e) => {
      (globalThis as any).p = e.dialog.showMessageBox(e.BrowserWindow.getAllWindows()[0] as any, {
        title: "Renderer process crashed.",
        message:
          "The renderer process has been crashed, you can reload or close current window. There are more details: killed.",
        buttons: ["Reload", "Close"],
      });
    });
    await sleep(2000);
    sh(
      "import -window root /tmp/hostsvc/s2.png; xdotool getactivewindow getwindowname getwindowgeometry >> /tmp/hostsvc/log 2>&1; xdotool mousemove 200 120 click 1",
    );
  } catch (e) {
    log(String(e));
  }
  log(r.log());
  await app.stop();
});
