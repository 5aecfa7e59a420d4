import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable } from "node:stream";
import type { Context } from "@dev-server/context";
import type { Session } from "@dev-server/login/sessions";
import { pairOf } from "@dev-server/methods/chat-changes";
import { canWrite } from "@dev-server/methods/method";
import type { FileStore } from "./file-store";
import { TooLarge } from "./file-store";
import { BadForm, readForm } from "./multipart";
import { makeThumbnail } from "./pictures";

type Received = Awaited<ReturnType<FileStore["receive"]>>;

/** Clients only recognise this marker if something stands before it. */
const DENIED = "<p>user-deny-attach-upload</p>";

const SENDS_FORM = /^multipart\/form-data/;

export async function answerUpload(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const session = context.sessions.living(request.headers.authorization ?? "");
  const refuse = (status: number, text = "") => {
    // The client reads the response only after it has sent the whole body.
    request.resume();
    response.writeHead(status, { "content-type": "text/html; charset=utf-8" }).end(text);
  };
  if (!session) return refuse(200, DENIED);
  const { uploadLimit } = context.options;
  if (Number(request.headers["content-length"] ?? 0) > uploadLimit + 64 * 1024) return refuse(413);
  if (!SENDS_FORM.test(request.headers["content-type"] ?? "")) return refuse(400);
  let file: Received | undefined;
  try {
    const fields = new Map<string, string>();
    let type = "";
    for await (const part of readForm(request)) {
      if (part.name === "file" && !file) {
        type = part.type;
        file = await context.files.receive(part.body, uploadLimit);
      } else fields.set(part.name, await textOf(part.body));
    }
    const cgid = fields.get("gid") ?? "";
    const name = nameIn(request.headers["x-filename"]);
    const isOwn = fields.get("userID") === String(session.person);
    if (!isOwn || !name) noteFault(context, session, isOwn ? "X-FILENAME is missing" : "userID");
    if (!file || !name || !isOwn || !mayUpload(context, session, cgid)) return refuse(200, DENIED);
    const data = await keep(context, session, file, { name, type, cgid });
    file = undefined;
    response.writeHead(200, { "content-type": "application/json" });
    response.end(JSON.stringify({ result: "success", data }));
  } catch (error) {
    if (error instanceof TooLarge) refuse(413);
    else if (error instanceof BadForm) refuse(400);
    else if (!request.complete) response.destroy();
    else throw error;
  } finally {
    await file?.drop();
  }
}

interface About {
  name: string;
  type: string;
  cgid: string;
}

async function keep(
  { clock, files, store }: Context,
  session: Session,
  file: Received,
  { name, type, cgid }: About,
) {
  const thumbnail = type.startsWith("image/") ? await makeThumbnail(await file.read()) : undefined;
  const { size } = file;
  const time = clock.seconds();
  const id = store.takeFileId();
  await file.keep(id);
  if (thumbnail) await files.keepThumbnail(id, thumbnail.bytes);
  const edges = thumbnail && { width: thumbnail.width, height: thumbnail.height };
  const stored = { id, name, type, size, time, user: session.person, cgid, thumbnail: edges };
  store.change({ kind: "file", file: stored });
  const thumbnailWidth = edges?.width ?? 0;
  const thumbnailHeight = edges?.height ?? 0;
  return { id, time, hasThumb: edges !== undefined, thumbnailWidth, thumbnailHeight };
}

/** Stores a file from memory as if it had been uploaded. */
export async function keepUpload(context: Context, session: Session, bytes: Buffer, about: About) {
  const file = await context.files.receive(Readable.from([bytes]), bytes.length);
  return keep(context, session, file, about);
}

/** The first file to somebody is uploaded before their chat exists. */
function mayUpload(context: Context, { person: id }: Session, cgid: string): boolean {
  const person = context.store.person(id);
  const chat = context.store.chat(cgid);
  if (!person) return false;
  return chat ? canWrite(chat, person) : pairOf(context, cgid)?.includes(id) === true;
}

function noteFault(context: Context, { person }: Session, problem: string): void {
  const account = context.store.person(person)?.account ?? "";
  context.control.noteFault({ account, method: "fileUpload", problem });
}

function nameIn(header: string | string[] | undefined): string {
  try {
    return decodeURIComponent(String(header ?? ""));
  } catch {
    return "";
  }
}

async function textOf(body: AsyncIterable<Buffer>): Promise<string> {
  const chunks: Buffer[] = [];
  for await (const chunk of body) chunks.push(chunk);
  return Buffer.concat(chunks).toString("utf8");
}
