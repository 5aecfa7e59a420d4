/*
 * Starts the development server with a fresh certificate and asks it for a picture over HTTPS.
 * Passing `ca` replaces Node's usual list of authorities, so the handshake fails unless the
 * certificate comes from this test's authority.
 */
import { request } from "node:https";
import { startDevServer } from "@dev-server/server";
import { expect, test } from "vitest";
import { makeCertificate } from "./tls";

test("the server also supports TLS, with a certificate signed by the test's own authority", async () => {
  const certificate = await makeCertificate();
  const server = await startDevServer({ certificate });
  const status = await new Promise((resolve, reject) => {
    const asked = request(`${server.secureAddress}avatar/1.png`, { ca: certificate.authority });
    asked.on("response", (response) => resolve(response.statusCode)).on("error", reject);
    asked.end();
  });
  expect(status).toBe(200);
  await server.stop();
});
