import { once } from "node:events";
import { isIP } from "node:net";
import { connect } from "node:tls";

const PATIENCE = 2000;

/**
 * Why a server's certificate is refused, or null when something else is wrong. The engine tells
 * pages no more than that a request failed, and people would look for the fault in their network.
 */
export async function findCertificateProblem(address: string): Promise<string | null> {
  const { protocol, hostname, port } = new URL(address);
  if (protocol !== "https:" && protocol !== "wss:") return null;
  const host = hostname.replace(/^\[|\]$/g, "");
  // One machine may have many sites: it has to hear which one's certificate is wanted.
  const servername = isIP(host) === 0 ? host : undefined;
  const socket = connect({ host, servername, port: Number(port) || 443 });
  try {
    await once(socket, "secureConnect", { signal: AbortSignal.timeout(PATIENCE) });
    return null;
  } catch (error) {
    const code: unknown = Reflect.get(Object(error), "code");
    return typeof code === "string" && /CERT|SIGNATURE/.test(code) ? code : null;
  } finally {
    socket.on("error", () => {}).destroy();
  }
}
