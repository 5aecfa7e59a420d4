import { once } from "node:events";
import { isIP } from "node:net";
import { connect } from "node:tls";

const PATIENCE = 2000;

/**
 * Returns the reason why a server's certificate is refused, or null when the certificate isn't the
 * problem. Pages only learn that the request failed.
 */
export async function findCertificateProblem(address: string): Promise<string | null> {
  const { protocol, hostname, port } = new URL(address);
  if (protocol !== "https:" && protocol !== "wss:") return null;
  const host = hostname.replace(/^\[|\]$/g, "");
  // Servers with several sites choose the certificate by this name.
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
