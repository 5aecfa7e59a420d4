/*
 * Takes an uploaded group picture from a form and registers it as a file. The header and the
 * cookie are checked before the body is read, then the picture is kept as a thumbnail under a new
 * id. Each `BadForm` thrown on the way becomes a 400 response in the back end's request handling.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { buffer } from "node:stream/consumers";
import type { Person } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";
import { BadForm, readForm } from "@dev-server/files/multipart";
import { makeThumbnail } from "@dev-server/files/pictures";

const SIZE_LIMIT = 5 * 1024 * 1024;
/**
 * Finds "abc" in "lang=en; sid=abc". The name must follow the start or a semicolon, so "xsid=abc"
 * doesn't match.
 */
const COOKIE = /(?:^|;\s*)sid=([^;]*)/;

/** Stores a picture and responds with its id, which "chatsetavatar" then gives to a group. */
export async function takeGroupPicture(
  context: Context,
  person: Person,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  if (request.headers["x-requested-with"] !== "XMLHttpRequest") {
    throw new BadForm("X-Requested-With is missing");
  }
  const cookie = COOKIE.exec(request.headers.cookie ?? "")?.[1] ?? "";
  if (!context.sessions.ofCookie(person.id, cookie)) {
    throw new BadForm('the cookie "sid" is missing or wrong');
  }
  let picture: Buffer | undefined;
  for await (const { name, body } of readForm(request)) {
    if (name !== "imgFile") throw new BadForm(`the field ${name} is unknown`);
    picture = await readUpTo(SIZE_LIMIT, body);
  }
  if (!picture) throw new BadForm("the picture is missing");
  const { clock, files, store } = context;
  const id = store.takeFileId();
  // Falls back to the uploaded bytes if there is no thumbnail. The file is written before the
  // store learns of it, so the record never precedes its content.
  await files.keepThumbnail(id, (await makeThumbnail(picture))?.bytes ?? picture);
  const about = { name: "avatar.png", type: "image/png", size: picture.length, cgid: "" };
  store.change({ kind: "file", file: { id, ...about, time: clock.seconds(), user: person.id } });
  response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify({ id }));
}

/**
 * Counts before passing a chunk on, so reading stops at the first chunk that exceeds the limit.
 * Exactly 5,242,880 bytes are still accepted.
 */
async function readUpTo(limit: number, body: AsyncIterable<Buffer>): Promise<Buffer> {
  let size = 0;
  return buffer(
    (async function* () {
      for await (const chunk of body) {
        size += chunk.length;
        if (size > limit) throw new BadForm("the picture is too large");
        yield chunk;
      }
    })(),
  );
}
