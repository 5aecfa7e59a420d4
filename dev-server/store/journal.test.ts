import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { bundleServer } from "@root/scripts/build.mjs";
import { afterAll, beforeAll, expect, test } from "vitest";

// Inside the project, where the program finds its packages.
const folder = mkdtempSync(join(process.cwd(), "node_modules/.chat-server-"));
const data = join(mkdtempSync(join(tmpdir(), "chat-data-")), "data");
const program = join(folder, "server.mjs");
const running: ChildProcess[] = [];

beforeAll(() => bundleServer(folder));
afterAll(() => {
  for (const child of running) child.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true });
  rmSync(join(data, ".."), { recursive: true, force: true });
});

async function start(...options: string[]) {
  const child = spawn(process.execPath, [program, "--port", "0", "--data", data, ...options]);
  running.push(child);
  const lines = createInterface({ input: child.stdout });
  const errors: string[] = [];
  child.stderr.on("data", (text) => errors.push(String(text)));
  const address = await Promise.race([
    once(lines, "line").then(([line]) => String(line)),
    // Unlike "exit", this comes after all output has been read.
    once(child, "close").then(() => ""),
  ]);
  return { child, address, error: errors.join("") };
}

test("a server that is killed while writing restores everything that it has confirmed", async () => {
  const first = await start();
  const mia = await Peer.logIn(first.address, "mia");
  const answered: number[] = [];
  const writing = (async () => {
    for (let at = 0; ; at++) answered.push((await mia.say("1&2", `text ${at}`)).id);
  })();
  while (answered.length < 50) await mia.next(() => true);
  first.child.kill("SIGKILL");
  await expect(writing).rejects.toThrow();
  appendFileSync(join(data, "journal"), '{"kind":"message","mess');

  const second = await start();
  const again = await Peer.logIn(second.address, "mia");
  const found = (await again.ask("messagegetlist", ["1&2", answered])) as { id: number }[];
  expect(found.map(({ id }) => id)).toEqual(answered);
  const next = await again.say("1&2", "goes on");
  expect(next.id).toBeGreaterThan(Math.max(...answered));

  const beside = await start();
  expect([beside.address, beside.error]).toEqual(["", `Another server is using ${data}.\n`]);
  second.child.kill();
  await once(second.child, "exit");
  const other = await start("--seed", "7");
  expect(other.error).toMatch(/holds a company with seed 1, not 7/);

  const third = await startDevServer({ data });
  expect(third.actions.messages("1&2").at(-1)).toEqual(next);
  await third.stop();
});

test("after a change of the example company, new ids are higher than all that clients know", async () => {
  const folder = join(data, "..", "rewritten");
  const first = await startDevServer({ data: folder });
  const known = first.actions.write("mia", "1&2", "old");
  await first.stop();
  const journal = join(folder, "journal");
  writeFileSync(journal, readFileSync(journal, "utf8").replace(/"edition":"\w+"/, '"edition":"x"'));
  const second = await startDevServer({ data: folder });
  const [oldest] = second.actions.messages("1&2");
  expect(oldest?.id).toBeGreaterThan(known.id);
  expect(second.actions.ask("mia", "messagegetlist", ["1&2", [known.id]])).toEqual([]);
  await second.stop();
});
