/** Main process of the test application: runs the functions that tests send. */
import * as electron from "electron";

interface Order {
  id: number;
  code: string;
  args: unknown[];
}

electron.app.on("window-all-closed", () => {
  if (process.env.QUIT_WITH_LAST_WINDOW) electron.app.quit();
});

process.on("message", async ({ id, code, args }: Order) => {
  try {
    const run = new Function("electron", "args", `return (${code})(electron, ...args)`);
    process.send?.({ id, value: await run(electron, args) });
  } catch (error) {
    process.send?.({ id, error: error instanceof Error ? error.message : String(error) });
  }
});

electron.app.whenReady().then(() => process.send?.({ id: 0 }));
// The test process has ended.
process.on("disconnect", () => electron.app.exit(0));
