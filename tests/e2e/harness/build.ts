import { execFileSync } from "node:child_process";
import { join } from "node:path";
import { root } from "@root/scripts/setup.mjs";

/**
 * The tests start the bundles, which must contain the latest changes. Runs in a process of its own,
 * because the test runner loads modules in another way.
 */
export default function build(): void {
  execFileSync(process.execPath, [join(root, "scripts/build.mjs")], { stdio: "inherit" });
}
