/** The external capture program for Windows. It copies the screenshot to the clipboard. */
import { execFile, spawn } from "node:child_process";
import { join } from "node:path";
import { app } from "electron";

const getProgram = (): string =>
  join(app.getAppPath(), "..", process.env.HOT ? "lib" : "bin", "plivex", "plivex.exe");

/** Starts the program in the background, which makes the next screenshot faster. */
export function startCaptureProgram(): void {
  const child = spawn(getProgram(), [], { detached: true, stdio: "ignore" });
  child.on("error", (error) => console.error(">> plivex error: ", error));
  child.unref();
}

/**
 * Resolves with whether the user took a screenshot.
 * @throws when the program can't be started
 */
export function runCaptureProgram(): Promise<boolean> {
  return new Promise((resolve, reject) => {
    execFile(getProgram(), ["-m", "yes", "-c", "yes"], (error, stdout, stderr) => {
      // The code is a number if the program ran, and a text such as "ENOENT" if it couldn't be
      // started.
      if (error && typeof error.code === "string") {
        reject(error);
        return;
      }
      if (error) console.error(">> plivex error: ", error);
      else {
        console.log(">> plivex stdout: ", stdout);
        console.log(">> plivex stderr: ", stderr);
      }
      resolve(!error);
    });
  });
}
