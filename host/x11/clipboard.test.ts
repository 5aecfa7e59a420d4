/*
 * Runs the clipboard operations against a real X server, with two connections playing two programs
 * that copy and paste from each other. Both live in this process, so each answers the other's
 * requests through the event loop while a test awaits. The tests share one display and its
 * clipboard, and each starts by writing the content it needs.
 */
import { randomBytes } from "node:crypto";
import { openDisplay } from "@root/scripts/display.mjs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createClipboardOperations } from "./clipboard";
import { openConnection } from "./connection";

type Clipboard = Awaited<ReturnType<typeof createClipboardOperations>>;

let display: Awaited<ReturnType<typeof openDisplay>>;
let ours: Clipboard;
let theirs: Clipboard;

beforeAll(async () => {
  display = await openDisplay({ size: "200x100", windowManager: false });
  // Must be set before the connections open, because openConnection() without a name takes the
  // display from the environment.
  process.env.DISPLAY = display.name;
  ours = await createClipboardOperations(await openConnection());
  theirs = await createClipboardOperations(await openConnection());
});
afterAll(() => display.stop());

/**
 * Keeps a missing format (null) apart from an empty one ("").
 */
const text = async (data: Blob | null) => (await data?.text()) ?? null;

test("copied content can be pasted in another program, in each of its formats", async () => {
  // Larger than one piece of 245,760 bytes, so it travels as 245,760, 245,760 and 208,480 bytes,
  // followed by an empty piece that ends the transfer.
  const picture = randomBytes(700_000);
  await ours.writeClipboard({
    "text/plain": new Blob(["会议 at ten"]),
    "text/html": new Blob(["<b>会议</b>"]),
    "image/png": new Blob([picture]),
  });
  const [plain, html, image] = await Promise.all([
    theirs.readClipboard("text/plain"),
    theirs.readClipboard("text/html"),
    theirs.readClipboard("image/png"),
  ]);
  expect([await text(plain), await text(html)]).toEqual(["会议 at ten", "<b>会议</b>"]);
  expect(picture.equals((await image?.bytes()) ?? Buffer.alloc(0))).toBe(true);
  // The owner offers eleven targets: four of the protocol, five names for plain text, HTML and
  // PNG. Names without a slash drop out and the text names merge into one.
  expect(await theirs.readClipboardTypes()).toEqual(["text/plain", "text/html", "image/png"]);
});

test("new content replaces the whole clipboard, also when another program copies it", async () => {
  await ours.writeClipboard({ "text/html": new Blob(["<i>old</i>"]) });
  await theirs.writeClipboard({ "text/plain": new Blob(["new"]) });
  expect(await text(await ours.readClipboard("text/plain"))).toBe("new");
  expect(await ours.readClipboard("text/html")).toBeNull();
  // The window still becomes the owner, only with an empty map, so readers find no media types.
  await ours.writeClipboard({});
  expect(await theirs.readClipboardTypes()).toEqual([]);
  expect(await theirs.readClipboard("text/plain")).toBeNull();
});

test("a clipboard manager receives the content before the program ends", async () => {
  await ours.writeClipboard({ "text/plain": new Blob(["kept"]) });
  // Nobody owns the manager's selection yet, so this has to return without handing anything over.
  await ours.keepClipboard();

  const x = await openConnection();
  const window = x.client.AllocID();
  x.client.CreateWindow(window, x.root, 0, 0, 1, 1);
  x.client.SetSelectionOwner(window, await x.atom("CLIPBOARD_MANAGER"), 0);
  let kept: string | null = null;
  // Plays the clipboard manager: it fetches the text while `ours` is still waiting for the reply,
  // then confirms by returning the request's own fields, whose target `ours` compares with its
  // pending reading.
  x.onEvent(async (event) => {
    if (event.name !== "SelectionRequest") return;
    kept = await text(await theirs.readClipboard("text/plain"));
    x.client.SendEvent(event.requestor, 0, 0, { ...event, type: 31, name: "SelectionNotify" });
  });
  // The server handles requests of different connections in no fixed order. This reply proves that
  // the ownership is set before `ours` asks for it.
  await x.ask("GetInputFocus");
  await ours.keepClipboard();
  expect(kept).toBe("kept");
});
