import { PassThrough } from "node:stream";
import { expect, test } from "vitest";
import { EngineConnection } from "./connection";

test("requests to a closed page are rejected, and others continue", async () => {
  const input = new PassThrough();
  const connection = new EngineConnection(new PassThrough(), input);
  const [gone, other] = ["1", "2"].map((id) => connection.session(id).send("Page.enable"));
  connection.forget("1");
  await expect(gone).rejects.toThrow("Target closed");
  input.write('{"id":2,"result":{"is":"there"}}\0');
  expect(await other).toEqual({ is: "there" });
});
