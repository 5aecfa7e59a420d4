/** The program that takes screenshots on Windows. It leaves them on the clipboard. */
import { execFile, spawn } from "node:child_process";
import { join } from "node:path";
import { app } from "electron";

const getProgram = (): string =>
  join(app.getAppPath(), "..", process.env.HOT ? "lib" : "bin", "plivex", "plivex.exe");

/** Waits in the background, so that the next screenshot begins at once. */
export function startCaptureProgram(): void {
  const child = spawn(getProgram(), [], { detached: true, stdio: "ignore" });
  child.on("error", (error) => console.error(">> plivex error: ", error));
  child.unref();
}

/**
 * Answers whether the person took a screenshot, as far as the program tells.
 * @throws when the program can't be started
 */
export function runCaptureProgram(): Promise<boolean> {
  return new Promise((resolve, reject) => {
    execFile(getProgram(), ["-m", "yes", "-c", "yes"], (error, stdout, stderr) => {
      // Only a program that ran has an exit status; else there is the name of what went wrong.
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
