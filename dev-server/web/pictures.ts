/*
 * Answers requests for pictures of people, groups and the bot. Portraits, group motifs and the bot
 * are rendered from drawings at each request, while uploaded pictures are read from the disk. Both
 * entry points send their result with the same headers, or 404 if nothing fits the address.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { mix } from "@dev-server/company/seed";
import type { Context } from "@dev-server/context";
import { type Bytes, inMemory, onDisk, sendBytes } from "@dev-server/files/download";
import { drawPicture, drawPortrait, isMotif } from "@dev-server/files/drawing";
import { renderPng } from "@dev-server/files/pictures";

/**
 * Clients may keep a picture for an hour. A newly chosen portrait still shows at once, because
 * each look has an address of its own.
 */
const PNG = { "content-type": "image/png", "cache-control": "max-age=3600" };
const PICTURE_EDGE = 128;

const BOT = `<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128">
<rect width="128" height="128" rx="64" fill="#4a7dd6"/><path d="M64 20v14" stroke="#fff" stroke-width="6"/>
<circle cx="64" cy="18" r="7" fill="#ffd166"/><rect x="28" y="36" width="72" height="56" rx="20" fill="#fff"/>
<circle cx="49" cy="62" r="8" fill="#2c4a80"/><circle cx="79" cy="62" r="8" fill="#2c4a80"/>
<path d="M52 78h24" stroke="#2c4a80" stroke-width="5" stroke-linecap="round"/></svg>`;

/** Profile pictures, which need no login. "7.png" is a person's first one, "7-2.png" another. */
export async function answerAvatar(
  { store }: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  // "/avatar/7-2.png" gives the id "7" and the look "2"; for "/avatar/7.png" the look is
  // undefined.
  const [, id, look] = /\/(\d+)(?:-(\d+))?\.png$/.exec(url.pathname) ?? [];
  const person = store.person(Number(id));
  if (!person) {
    response.writeHead(404).end();
    return;
  }
  // The look takes part in the seed only if the address has one, so "7.png" and "7-2.png" are
  // drawn from different inputs.
  const parts = look === undefined ? [person.id] : [person.id, Number(look)];
  const seed = mix(store.company.plan.seed, ...parts);
  const portrait = await renderPng(drawPortrait(seed, person.gender === "f"));
  await sendBytes(request, response, inMemory(portrait), false, PNG);
}

/** Pictures of groups and of the bot. */
export async function answerPicture(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
): Promise<void> {
  const picture = await findPicture(context, path);
  if (picture) await sendBytes(request, response, picture, false, PNG);
  else response.writeHead(404).end();
}

async function findPicture({ files }: Context, path: string): Promise<Bytes | undefined> {
  const [, id] = /^image\/(\d+)\.png$/.exec(path) ?? [];
  if (id) return onDisk(files.pathOf(Number(id), true));
  // An unknown motif isn't drawn. It falls through to the comparison with the bot's path and so
  // ends as a 404.
  const [, motif, seed] = /^group\/([a-z]+)-(\d+)\.png$/.exec(path) ?? [];
  if (motif && isMotif(motif)) {
    return inMemory(await renderPng(drawPicture(motif, PICTURE_EDGE, PICTURE_EDGE, Number(seed))));
  }
  return path === "data/image/tavobot.png" ? inMemory(await renderPng(BOT)) : undefined;
}
