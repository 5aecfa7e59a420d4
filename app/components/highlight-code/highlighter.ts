/** Colours code in a worker. If it hangs, it is ended, and the text stays plain. */
import { QuietTimer } from "@/utils/quiet-timer";
import type { Answer, Task } from "./worker";

/** Seconds without an answer after which the worker is ended. Slow computers need some for a part. */
const PATIENCE = 5;

const hopeless = new Set<string>();
let worker: Worker | undefined;
let lastTask = Promise.resolve();

function endWorker(): void {
  worker?.terminate();
  worker = undefined;
}

/** The worker waits a minute for more code, since it starts slowly. Then its memory is freed. */
const resting = new QuietTimer(endWorker, { pause: 60_000 });

const colour = (task: Task, draw: (answer: Answer) => void): Promise<void> =>
  new Promise((resolve) => {
    worker ??= new Worker(new URL("./worker.ts", import.meta.url), { type: "module" });
    // Counts from the first answer, because the worker may have to start.
    let silence = Number.NEGATIVE_INFINITY;
    const finish = (): void => {
      clearInterval(watch);
      resolve();
    };
    const giveUp = (): void => {
      hopeless.add(task.code);
      endWorker();
      finish();
    };
    const watch = setInterval(() => {
      silence += 1;
      if (silence > PATIENCE) giveUp();
    }, 1000);
    worker.onerror = giveUp;
    worker.onmessage = ({ data }: MessageEvent<Answer | null>) => {
      silence = 0;
      if (data) draw(data);
      else finish();
    };
    worker.postMessage(task);
  });

/** Returns a function that stops the answers. */
export function highlight(task: Task, draw: (answer: Answer) => void): () => void {
  let isWanted = true;
  lastTask = lastTask.then(async () => {
    resting.cancel();
    if (isWanted && !hopeless.has(task.code)) {
      await colour(task, (answer) => isWanted && draw(answer));
    }
    resting.restart();
  });
  return () => {
    isWanted = false;
  };
}
