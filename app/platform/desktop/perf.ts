/** Connects the page to the performance harness. Only active with PERF. */
import { remoteEvents } from "@/constants/remote-events";
import { initPerf, PERF } from "@/utils/perf";

/** `performance.memory` isn't standardised, but Chromium has it. */
const memoryUsage = (): Record<string, unknown> => {
  const memory: unknown = Reflect.get(performance, "memory");
  const read = (name: string): unknown => Reflect.get(Object(memory), name);
  return { heapUsed: read("usedJSHeapSize"), heapTotal: read("totalJSHeapSize") };
};

if (PERF) {
  const { send, on } = shellAPI.ipc;
  initPerf("renderer", {
    send: (message) => send[remoteEvents.PERF_MESSAGE](message),
    on: (listener) => on[remoteEvents.PERF_MESSAGE]((_event, message) => listener(message)),
    memoryUsage,
  });
}
