import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { expect, test } from "vitest";
import { findCertificateProblem } from "./certificate";

test("the host name is sent when checking a certificate, for servers with several websites", async () => {
  let greeting = Buffer.alloc(0);
  const server = createServer((socket) =>
    socket.once("data", (data) => {
      greeting = data;
      socket.destroy();
    }),
  );
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  expect(await findCertificateProblem(`https://localhost:${port}/`)).toBeNull();
  server.close();
  expect(greeting.includes("localhost")).toBe(true);
});
