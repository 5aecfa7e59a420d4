import "@/platform/testing/bridge";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import * as messager from "@/components/messager";
import { registerCommand } from "@/core/commander";
import { acceptOffer, cancelSending } from "@/core/files/file-rtc-actions";
import { fileRTCReceiveManager, fileRTCSendManager } from "@/core/files/file-rtc-managers";
import type { RTCTransferFile } from "@/core/files/file-rtc-model";
import { getP2pFilePath } from "@/core/files/files-store";
import { enter, getChat, leave, list, ME } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import platform from "@/platform";
import { files as disk } from "@/platform/testing/bridge";
import { setDebugLogLevel } from "@/utils/debug";
import { handleDataTransfer, sendFilesByRTC } from ".";

vi.mock("@/components/messager", { spy: true });
setDebugLogLevel(0);

const TOM = 2;
const PAIR = "1&2";
const FOLDER = "/home/user";

interface Signal {
  readonly type: string;
  readonly [field: string]: unknown;
}

/** Signals that the other client receives, and its reaction to them. */
let heard: Signal[];
let hear: (signal: Signal) => unknown;
let notices: unknown[];

function say(signal: object, userID = TOM, cgid = PAIR): void {
  const data = { cgid, user: ME, userID, data: JSON.stringify(signal) };
  const message = SocketMessage.receive({ method: "dataTransfer", data });
  if (message) handleDataTransfer(message, socket);
}

const typesOf = (signals: readonly Signal[]) =>
  signals.map(({ type }) => type).filter((type) => type !== "candidate");

beforeAll(async () => {
  // Without this permission, the browser hides the local address, which the connection needs.
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  for (const track of stream.getTracks()) track.stop();
  registerCommand("sendFileBroadcastChatMessage", (_, { type }) => notices.push(type));
  await initLang();
});
beforeEach(async () => {
  heard = [];
  notices = [];
  hear = () => {};
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(socket, "send").mockImplementation(async (value) => {
    const message = SocketMessage.create(value);
    if (message.method === "dataTransfer") {
      const signal: Signal = JSON.parse(Object(message.requestData.params).data);
      heard.push(signal);
      hear(signal);
    }
    return message;
  });
  await enter();
  list({ gid: PAIR, type: "one2one", theOtherMemberID: TOM });
  disk.set(FOLDER, null);
});
afterEach(async () => {
  fileRTCReceiveManager.reset();
  fileRTCSendManager.reset();
  vi.restoreAllMocks();
  await leave();
});

const ID = crypto.randomUUID();
const offerOf = (record: object) => ({
  type: "send-files-request",
  files: [[ID, { id: ID, name: "film.mkv", size: 10, ...record }]],
});
const OWN: RTCTransferFile = {
  ...{ id: ID, name: "film.mkv", size: 10, sender: TOM, receiver: ME },
  status: "pending",
};
const offered = () => [...(fileRTCReceiveManager.getReceivingFiles(PAIR)?.values() ?? [])];

test.each<[string, object, number?, string?]>([
  ["a stranger's", offerOf({}), 3],
  ["for a chat that the user isn't in", offerOf({}), TOM, "2&3"],
  ["for a group", offerOf({}), TOM, "group"],
  ["with a link in its id", offerOf({ id: `${ID}](!quit)` })],
  ["with a negative file size", offerOf({ size: -1 })],
  ["without a list of files", { type: "send-files-request", files: "all" }],
])("an invalid offer isn't shown to the user: %s", (_, offer, userID, cgid) => {
  say(offer, userID, cgid);
  expect(fileRTCReceiveManager.getAllFiles()).toEqual([]);
});

test("only id, name and size of an offered file are read", () => {
  say(offerOf({ savedPath: "/etc/passwd", status: "accepted", receiver: 9 }));
  expect(offered()).toEqual([OWN]);
});

test("the client only reveals its address after the user has accepted a file", async () => {
  const connection = new RTCPeerConnection();
  connection.createDataChannel(ID);
  await connection.setLocalDescription();
  say(offerOf({}));
  say({ ...connection.localDescription?.toJSON() });
  // Another device of the user has accepted the files.
  expect(offered()).toEqual([]);
  expect(heard).toEqual([]);

  say(offerOf({}));
  fileRTCReceiveManager.acceptReceivingFile(PAIR, ID);
  say({ ...connection.localDescription?.toJSON() });
  await vi.waitFor(() => expect(typesOf(heard)).toEqual(["answer"]));
  connection.close();
});

const createFile = (content: BlobPart = "film", name = "film.mkv") => new File([content], name);

async function offer(...files: File[]): Promise<readonly RTCTransferFile[]> {
  await sendFilesByRTC(files, getChat(PAIR));
  return [...(fileRTCSendManager.getSendingFiles(PAIR)?.values() ?? [])];
}

const decide = (file: RTCTransferFile | undefined, status: string, userID = TOM) =>
  say({ type: "receive-files-confirm", file: { ...file, status } }, userID);

test.each<[string, (file?: RTCTransferFile) => unknown, string | undefined, number]>([
  ["accepts it twice", (file) => [1, 2].map(() => decide(file, "accepted")), "accepted", 1],
  ["declines it", (file) => decide(file, "refused"), undefined, 0],
  ["accepts an unknown file", () => decide(undefined, "accepted"), "pending", 0],
  ["isn't the one who accepts it", (file) => decide(file, "accepted", 3), "pending", 0],
  [
    "accepts it just after it was cancelled",
    (file) => {
      if (file) cancelSending(PAIR, file);
      decide(file, "accepted");
    },
    undefined,
    0,
  ],
])("a file is offered, and the other member %s", async (_, act, status, connections) => {
  const [file] = await offer(createFile());
  act(file);
  expect(fileRTCSendManager.getSendingFile(PAIR, file?.id ?? "")?.status).toBe(status);
  expect(fileRTCSendManager.getRTCAllSender()).toHaveLength(connections);
});

test("only one offer at a time is possible, and a failed one doesn't count", async () => {
  vi.spyOn(socket, "send").mockRejectedValueOnce(new Error("offline"));
  expect(await offer(createFile())).toEqual([]);
  expect(notices).toEqual([]);
  const [first] = await offer(createFile(), createFile());
  expect((await offer(createFile()))[0]).toBe(first);
  expect(typesOf(heard)).toEqual(["send-files-request"]);
  await vi.waitFor(() => expect(notices).toEqual(["readToReceive", "readToReceive"]));
  expect(vi.mocked(messager.showToast)).toHaveBeenCalledTimes(2);
});

const chooses = (...paths: (string | null)[]) => {
  const dialog = vi.spyOn(platform.modules.dialog, "showSaveDialog");
  for (const path of paths) dialog.mockResolvedValueOnce(path);
  return dialog;
};

test("accepting twice opens one dialog, and two files can't be saved at the same path", async () => {
  const other = crypto.randomUUID();
  const records = [ID, other].map((id) => [id, { id, name: "film.mkv", size: 10 }]);
  say({ type: "send-files-request", files: records });
  const [first, second] = offered();
  if (!first || !second) throw new Error("There are no two offers.");
  const dialog = chooses(`${FOLDER}/film`, `${FOLDER}/film.tmp`, `${FOLDER}/other`);
  await Promise.all([acceptOffer(PAIR, first), acceptOffer(PAIR, first)]);
  expect(dialog).toHaveBeenCalledOnce();
  await acceptOffer(PAIR, second);
  expect([first.savedPath, second.savedPath]).toEqual([`${FOLDER}/film`, `${FOLDER}/other`]);
  expect(JSON.stringify(heard)).not.toContain(FOLDER);
});

/** Creates the other client's end of a connection. */
function joinAs(from: "initiator" | "responder"): RTCPeerConnection {
  const connection = new RTCPeerConnection();
  connection.addEventListener("icecandidate", ({ candidate: found }) => {
    const { candidate, sdpMid: id, sdpMLineIndex: label } = found ?? {};
    if (candidate) say({ type: "candidate", from, candidate, id, label });
  });
  let described: Promise<void> | undefined;
  hear = async ({ type, sdp, candidate, id, label }) => {
    if (type === "answer" || type === "offer") {
      described = connection.setRemoteDescription({ type, sdp: String(sdp) });
    }
    await described;
    if (type === "offer") {
      await connection.setLocalDescription();
      say({ ...connection.localDescription?.toJSON() });
    }
    if (type !== "candidate") return;
    const about = { sdpMid: String(id), sdpMLineIndex: Number(label) };
    await connection.addIceCandidate({ candidate: String(candidate), ...about });
  };
  return connection;
}

/** The other client begins to send. */
async function connect(): Promise<{ connection: RTCPeerConnection; channel: RTCDataChannel }> {
  const connection = joinAs("initiator");
  const channel = connection.createDataChannel(ID);
  const opened = new Promise((resolve) => channel.addEventListener("open", resolve));
  await connection.setLocalDescription();
  say({ ...connection.localDescription?.toJSON() });
  await opened;
  return { connection, channel };
}

const text = (path: string) => new TextDecoder().decode(disk.get(path) ?? undefined);
const SAVED = `${FOLDER}/film.mkv`;
const DRAFT = `${SAVED}.tmp`;

async function accept(): Promise<void> {
  disk.delete(DRAFT);
  disk.set(SAVED, new TextEncoder().encode("old"));
  say(offerOf({}));
  chooses(SAVED);
  const [file] = offered();
  if (file) await acceptOffer(PAIR, file);
}

test("a received file replaces an existing one when it is complete; data beyond its size is ignored", async () => {
  await accept();
  const { channel } = await connect();
  const told: unknown[] = [];
  channel.addEventListener("message", ({ data }) => told.push(data));
  channel.send("01234");
  channel.send(new TextEncoder().encode("01234"));
  channel.send(new TextEncoder().encode("56789 and more"));
  await vi.waitFor(() => expect(channel.readyState).toBe("closed"));
  expect(text(SAVED)).toBe("0123456789");
  expect(disk.has(DRAFT)).toBe(false);
  expect(told).toEqual(["0", "10"]);
  expect(notices).toEqual(["reciveDone"]);
  expect(await getP2pFilePath(ID)).toBe(SAVED);
  expect([offered(), fileRTCReceiveManager.getRTCAllReceiver()]).toEqual([[], []]);
});

const send = (channel: RTCDataChannel, content: string) =>
  channel.send(new TextEncoder().encode(content));

test.each<[string, (way: Awaited<ReturnType<typeof connect>>) => unknown, string[], boolean]>([
  [
    "the connection to the sender is lost",
    ({ connection }) => connection.close(),
    ["exception"],
    true,
  ],
  ["the sender cancels it", () => say({ type: "send-files-cancel", file: { id: ID } }), [], false],
  [
    "the disk is full",
    ({ channel }) => {
      vi.spyOn(localAPI, "fsWriteFilePromise").mockRejectedValue(new Error("full"));
      send(channel, "56789");
    },
    ["cancelReceive"],
    false,
  ],
  [
    "the partly received file was changed by somebody else",
    ({ channel }) => {
      const write = localAPI.fsWriteFilePromise;
      vi.spyOn(localAPI, "fsWriteFilePromise").mockImplementation(async (path, ...about) => {
        await write(path, ...about);
        disk.set(path, new Uint8Array(3));
      });
      send(channel, "56789");
    },
    ["cancelReceive"],
    false,
  ],
])(
  "the existing file is kept if the transfer is interrupted: %s",
  async (_, accident, told, hasDraft) => {
    await accept();
    const way = await connect();
    send(way.channel, "01234");
    await vi.waitFor(() => expect(disk.has(DRAFT)).toBe(true));
    accident(way);
    await vi.waitFor(() => expect(offered()).toEqual([]));
    await vi.waitFor(() => expect(disk.has(DRAFT)).toBe(hasDraft));
    expect(text(SAVED)).toBe("old");
    expect(notices).toEqual(told);
  },
);

test("data that arrives before the file was accepted isn't saved", async () => {
  await accept();
  const { connection } = await connect();
  const early = crypto.randomUUID();
  const files = [...(fileRTCReceiveManager.getReceivingFiles(PAIR) ?? [])];
  const pending: RTCTransferFile = { ...OWN, id: early, savedPath: `${FOLDER}/early` };
  fileRTCReceiveManager.setReceivingFiles(PAIR, new Map([...files, [early, pending]]));
  const channel = connection.createDataChannel(early);
  channel.addEventListener("open", () => send(channel, "0123456789"));
  await vi.waitFor(() => expect(offered().map(({ id }) => id)).toEqual([ID]));
  expect([...disk.keys()]).not.toContain(pending.savedPath);
  // Otherwise, the other client could make this one send thousands of messages.
  expect(notices).toEqual([]);
});

/** The other client accepts a file. Returns its open channel. */
async function take(file: RTCTransferFile | undefined): Promise<RTCDataChannel> {
  const connection = joinAs("responder");
  const found = new Promise<RTCDataChannel>((resolve) =>
    connection.addEventListener("datachannel", ({ channel }) => resolve(channel)),
  );
  decide(file, "accepted");
  return found;
}

const sending = () => fileRTCSendManager.getSendingFiles(PAIR)?.size ?? 0;

test("an empty file is transferred with a single empty message", async () => {
  const [file] = await offer(createFile(""));
  const channel = await take(file);
  const slice = await new Promise<ArrayBuffer>((resolve) =>
    channel.addEventListener("message", ({ data }) => resolve(data)),
  );
  expect(slice.byteLength).toBe(0);
  channel.close();
  await vi.waitFor(() => expect(sending()).toBe(0));
  expect(notices).toEqual(["readToReceive"]);
});

test.each<[string, (channel: RTCDataChannel) => unknown]>([
  ["the connection is lost", (channel) => channel.close()],
  [
    "the receiver has only written a part of it",
    (channel) => {
      channel.send("3");
      channel.close();
    },
  ],
])("an interrupted file can be offered again: %s", async (_, accident) => {
  const failed = vi.fn();
  fileRTCSendManager.setSendFailedFilesListener(PAIR, failed);
  const source = createFile("x".repeat(1_000_000));
  const channel = await take((await offer(source))[0]);
  accident(channel);
  await vi.waitFor(() => expect(sending()).toBe(0));
  expect(failed).toHaveBeenLastCalledWith([expect.objectContaining({ originFile: source })]);
  expect(notices).toEqual(["readToReceive", "exception"]);
});
