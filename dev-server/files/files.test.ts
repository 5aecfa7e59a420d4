import { digest } from "@dev-server/company/people";
import type { Message } from "@dev-server/company/types";
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer } from "@dev-server/testing/peer";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { drawPicture } from "./drawing";
import { renderPng } from "./pictures";

let server: DevServer;
let mia: Peer;
let tom: Peer;
const lea = { account: "lea", password: "salt&pepper", ldap: true };
beforeAll(async () => {
  server = await startDevServer({ uploadLimit: 200_000 });
  mia = await Peer.logIn(server.address, "mia");
  tom = await Peer.logIn(server.address, "tom");
});
afterAll(() => server.stop());

interface Uploaded {
  id: number;
  time: number;
  hasThumb: boolean;
  thumbnailWidth: number;
  thumbnailHeight: number;
}

function upload(peer: Peer, bytes: Uint8Array<ArrayBuffer>, name: string, cgid = "1&2", type = "") {
  const form = new FormData();
  form.append("file", new Blob([bytes], { type }), name);
  form.append("userID", String(peer.id));
  form.append("gid", cgid);
  const headers = { "X-FILENAME": encodeURIComponent(name), Authorization: peer.info.token };
  return fetch(`${server.address}fileUpload`, { method: "POST", body: form, headers });
}

function download(peer: Peer, id: number, fileName: string, more: Record<string, string> = {}) {
  const { range, ...query } = more;
  const sid = digest(`${peer.sessionID}${fileName}`);
  const all = { fileName, id: String(id), gid: String(peer.id), time: "0", sid, ...query };
  const headers: Record<string, string> = range ? { range } : {};
  return fetch(`${server.address}fileDownload?${new URLSearchParams(all)}`, { headers });
}

const asFile = (cgid: string, id: number): [string, string, Partial<Message>] => [
  cgid,
  JSON.stringify({ id }),
  { contentType: "file" },
];

test("a file is returned unchanged, but only to members of its chats", async () => {
  // Looks like the boundaries of a multipart form.
  const bytes = new TextEncoder().encode(`\r\n--${"x\r\n------".repeat(12_000)}\r\n--`);
  const answer = await (await upload(mia, bytes, "账单 #1.txt")).json();
  const { id } = answer.data as Uploaded;
  expect(answer).toMatchObject({ result: "success", data: { hasThumb: false } });
  const got = await download(tom, id, "账单 #1.txt");
  expect(got.headers.get("content-length")).toBe(String(bytes.length));
  expect(new Uint8Array(await got.arrayBuffer())).toEqual(bytes);
  const outsider = await Peer.logIn(server.address, lea);
  expect((await download(outsider, id, "账单 #1.txt")).status).toBe(403);
  await outsider.say(...asFile("1&4", id));
  expect((await download(outsider, id, "账单 #1.txt")).status).toBe(403);
  await tom.say(...asFile("2&4", id));
  expect((await download(outsider, id, "账单 #1.txt")).status).toBe(200);
  expect((await download(tom, id, "账单 #1.txt", { sid: "0" })).status).toBe(403);
  expect((await download(tom, id, "other.txt")).status).toBe(404);
});

test("a preview is sent for display, also in ranges", async () => {
  const { data } = await (
    await upload(mia, new TextEncoder().encode("0123456789"), "a.txt")
  ).json();
  const part = await download(mia, data.id, "a.txt", { preview: "1", range: "bytes=2-4" });
  expect([part.status, await part.text()]).toEqual([206, "234"]);
  expect(part.headers.get("content-disposition")).toMatch(/^inline/);
  expect(part.headers.get("content-type")).toMatch(/^text\/plain/);
});

test("a picture gets a thumbnail; a damaged one is stored like any other file", async () => {
  const png = new Uint8Array(await renderPng(drawPicture("hills", 900, 600, 1)));
  const { data } = await (await upload(mia, png, "hills.png", "1&2", "image/png")).json();
  expect(data).toMatchObject({ hasThumb: true, thumbnailWidth: 360, thumbnailHeight: 240 });
  const thumbnail = Buffer.from(
    await (await download(tom, data.id, "thumb_hills.png")).arrayBuffer(),
  );
  expect([thumbnail.readUInt32BE(16), thumbnail.readUInt32BE(20)]).toEqual([360, 240]);
  const broken = await (await upload(mia, png.slice(0, 40), "b.png", "1&2", "image/png")).json();
  expect(broken).toMatchObject({ result: "success", data: { hasThumb: false } });
});

test("the thumbnail of a phone's photo stands upright", async () => {
  // A grey JPEG of 400 × 200 pixels, to be turned by 90°.
  const onlyCode = `01${"00".repeat(16)}`;
  const parts = [
    "ffd8ffe1002245786966000049492a0008000000010012010300010000000600000000000000",
    `ffdb004300${"01".repeat(64)}`,
    `ffc0000b0800c8019001011100ffc4001400${onlyCode}ffc4001410${onlyCode}`,
    `ffda0008010100003f00${"00".repeat(313)}ffd9`,
  ];
  const lying = new Uint8Array(Buffer.from(parts.join(""), "hex"));
  const { data } = await (await upload(mia, lying, "a.jpg", "1&2", "image/jpeg")).json();
  expect(data).toMatchObject({ hasThumb: true, thumbnailWidth: 180, thumbnailHeight: 360 });
});

describe("refused uploads", () => {
  const small = new Uint8Array(10);
  test("too large", async () => {
    expect((await upload(mia, new Uint8Array(200_001), "big")).status).toBe(413);
    expect((await upload(mia, new Uint8Array(2_000_000), "huge")).status).toBe(413);
  });
  test("into a chat without the sender", async () => {
    const answer = await upload(mia, small, "a", "4&7");
    expect(answer.status).toBe(200);
    expect((await answer.text()).indexOf("user-deny-attach-upload")).toBeGreaterThan(0);
  });
});

test("each example file has the size that its message contains", async () => {
  const kinds = new Map<string, Message>();
  for (const message of server.actions.messages(server.actions.chatNamed("客户端研发组"))) {
    if (!["image", "file"].includes(message.contentType)) continue;
    kinds.set(JSON.parse(message.content).name, message);
  }
  expect(kinds.size).toBeGreaterThan(8);
  for (const [name, message] of kinds) {
    const { id, size } = JSON.parse(message.content);
    const got = await download(mia, id, name);
    expect([name, (await got.arrayBuffer()).byteLength]).toEqual([name, size]);
  }
});

test("a forwarded example file is available in its new chat", async () => {
  const name = "FRAMEWORK-CONTRACT.PDF";
  const chats = ["合同与发票", "市场与客户", "项目周会"].map((chat) =>
    server.actions.chatNamed(chat),
  );
  const ids = chats.flatMap((gid) =>
    server.actions.messages(gid).flatMap(({ content }) => {
      return content.includes(name) ? [JSON.parse(content).id as number] : [];
    }),
  );
  expect(new Set(ids).size).toBe(1);
  expect(ids).toHaveLength(3);
  // Tom is only in the last of these chats.
  expect((await download(tom, ids[0] ?? 0, name)).status).toBe(200);
});

test("the avatars of people and the bot can be loaded without a login", async () => {
  for (const path of ["avatar/1.png", "backend/data/image/tavobot.png"]) {
    const got = await fetch(server.address + path);
    expect([path, got.status, got.headers.get("content-type")]).toEqual([path, 200, "image/png"]);
  }
  expect((await fetch(server.address, { method: "OPTIONS" })).status).toBe(405);
});
