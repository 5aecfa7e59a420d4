/**
 * Runs the operations in a worker thread, so that the main thread can wait for them synchronously.
 */
import { type MessagePort, workerData } from "node:worker_threads";
import { openConnection } from "./connection";
import type { Tell } from "./news";
import { createOperations } from "./operations";

export interface XCall {
  id: number;
  operation: string;
  args: unknown[];
}
export type XReply = { id: number; value: unknown } | { id: number; error: string };

interface XWorkerData {
  calls: MessagePort;
  waitingCalls: MessagePort;
  answered: SharedArrayBuffer;
}

const { calls, waitingCalls, answered } = workerData as XWorkerData;
const answers = new Int32Array(answered);

const tell: Tell = (name, news) => calls.postMessage({ name, news });
const operations = openConnection().then((connection) => createOperations(connection, tell));
// Every call reports this error. Without calls, a missing display doesn't matter.
operations.catch(() => {});

async function run({ id, operation, args }: XCall): Promise<XReply> {
  try {
    const table: Record<string, unknown> = await operations;
    const run = table[operation];
    if (typeof run !== "function") throw new Error(`There is no operation ${operation}.`);
    return { id, value: await run(...args) };
  } catch (error) {
    return { id, error: error instanceof Error ? error.message : String(error) };
  }
}

calls.on("message", async (call: XCall) => calls.postMessage(await run(call)));
waitingCalls.on("message", async (call: XCall) => {
  waitingCalls.postMessage(await run(call));
  Atomics.add(answers, 0, 1);
  Atomics.notify(answers, 0);
});
