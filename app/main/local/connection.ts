import { once } from "node:events";
import { connect } from "node:net";

const PATIENCE = 3000;

/**
 * Tries to connect and returns the system's error code, such as "ECONNREFUSED", or null on success.
 * The engine hides these codes from pages.
 */
export async function findConnectionProblem(host: string, port: number): Promise<string | null> {
  const socket = connect({ host, port });
  try {
    await once(socket, "connect", { signal: AbortSignal.timeout(PATIENCE) });
    return null;
  } catch (error) {
    const code: unknown = Reflect.get(Object(error), "code");
    return typeof code === "string" && code !== "ABORT_ERR" ? code : "ETIMEDOUT";
  } finally {
    socket.on("error", () => {}).destroy();
  }
}
