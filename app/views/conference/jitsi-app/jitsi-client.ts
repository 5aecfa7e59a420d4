/** Communicates with the embedded conference page. */
import { PostMessageTransportBackend, Transport } from "@jitsi/js-utils/transport";
import { isRecord } from "@/utils/is-record";

export interface JitsiClientOptions {
  /** Called once, with the first message from the page. */
  onAlive(): void;
  onEvent(name: string, about: Readonly<Record<string, unknown>>): void;
  /** The page receives the result, or an object with `error`. */
  onRequest(name: string, about: Readonly<Record<string, unknown>>): Promise<object>;
}

export interface JitsiClient {
  runCommand(name: "password" | "avatar-url", value: string): void;
  dispose(): void;
}

export function connectJitsiClient(
  frame: HTMLIFrameElement,
  { onAlive, onEvent, onRequest }: JitsiClientOptions,
): JitsiClient {
  const allowedOrigin = new URL(frame.src).origin;
  const target = frame.contentWindow;
  if (!target) throw new Error("The frame isn't in the page yet.");
  const scope = "jitsi_meet_external_api_0";
  const postisOptions = { scope, window: target, allowedOrigin };
  const transport = new Transport({ backend: new PostMessageTransportBackend({ postisOptions }) });
  // Return true, otherwise the transport keeps the event forever.
  transport.on("event", (data: unknown) => {
    if (isRecord(data)) onEvent(String(data.name), data);
    return true;
  });
  transport.on("request", (data: unknown, reply: (answer: object) => void) => {
    if (isRecord(data)) {
      onRequest(String(data.name), data).then(reply, (error) => reply({ error: String(error) }));
    }
    return true;
  });
  const noteLife = ({ origin, source }: MessageEvent) => {
    if (source !== target || origin !== allowedOrigin) return;
    removeEventListener("message", noteLife);
    onAlive();
  };
  addEventListener("message", noteLife);
  return {
    runCommand: (name, value) => transport.sendEvent({ name, data: [value] }),
    dispose() {
      removeEventListener("message", noteLife);
      transport.dispose();
    },
  };
}
