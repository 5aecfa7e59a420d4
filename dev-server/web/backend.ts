import type { IncomingMessage, ServerResponse } from "node:http";
import { buffer } from "node:stream/consumers";
import { mix } from "@dev-server/company/seed";
import type { Context } from "@dev-server/context";
import { inMemory, onDisk, sendBytes } from "@dev-server/files/download";
import { drawPortrait } from "@dev-server/files/drawing";
import { BadForm, readForm } from "@dev-server/files/multipart";
import { makeThumbnail, renderPng } from "@dev-server/files/pictures";
import { checkLogin } from "@dev-server/login/credentials";
import { LoginRefused } from "@dev-server/login/refused";
import { PAGES } from "./pages";

const PNG = { "content-type": "image/png", "cache-control": "max-age=3600" };
const AVATAR_LIMIT = 5 * 1024 * 1024;

const BOT = `<svg xmlns="http://www.w3.org/2000/svg" width="128" height="128">
<rect width="128" height="128" rx="64" fill="#4a7dd6"/><path d="M64 20v14" stroke="#fff" stroke-width="6"/>
<circle cx="64" cy="18" r="7" fill="#ffd166"/><rect x="28" y="36" width="72" height="56" rx="20" fill="#fff"/>
<circle cx="49" cy="62" r="8" fill="#2c4a80"/><circle cx="79" cy="62" r="8" fill="#2c4a80"/>
<path d="M52 78h24" stroke="#2c4a80" stroke-width="5" stroke-linecap="round"/></svg>`;

/** Profile pictures, which need no login. */
export async function answerAvatar(
  { store }: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  const person = store.person(Number(/(\d+)\.png$/.exec(url.pathname)?.[1]));
  if (!person) {
    response.writeHead(404).end();
    return;
  }
  const seed = mix(store.company.plan.seed, person.id);
  const portrait = await renderPng(drawPortrait(seed, person.gender === "f"));
  await sendBytes(request, response, inMemory(portrait), false, PNG);
}

/** Pages and pictures of the company's web application. */
export async function answerBackend(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  const path = url.pathname.slice(url.pathname.indexOf("/backend/") + "/backend/".length);
  if (request.method === "POST") return takeGroupPicture(context, request, response, url);
  const page = Object.hasOwn(PAGES, path) ? PAGES[path] : undefined;
  if (page) {
    response.writeHead(200, { "content-type": "text/html; charset=utf-8" }).end(page);
    return;
  }
  const uploaded = /^image\/(\d+)\.png$/.exec(path)?.[1];
  const picture = uploaded
    ? await onDisk(context.files.pathOf(Number(uploaded), true))
    : path === "data/image/tavobot.png" && inMemory(await renderPng(BOT));
  if (picture) await sendBytes(request, response, picture, false, PNG);
  else response.writeHead(404).end();
}

async function takeGroupPicture(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  try {
    const [account, key] = ["account", "token"].map((name) => url.searchParams.get(name) ?? "");
    const { person } = checkLogin(context, account ?? "", key ?? "");
    for await (const part of readForm(request)) {
      const bytes = await readUpTo(AVATAR_LIMIT, part.body);
      if (part.name !== "imgFile") continue;
      const { clock, files, store } = context;
      const id = store.takeFileId();
      await files.keepThumbnail(id, (await makeThumbnail(bytes))?.bytes ?? bytes);
      const about = { name: "avatar.png", type: "image/png", size: bytes.length, cgid: "" };
      store.change({
        kind: "file",
        file: { id, ...about, time: clock.seconds(), user: person.id },
      });
      response.writeHead(200, { "content-type": "application/json" }).end(JSON.stringify({ id }));
      return;
    }
    response.writeHead(400).end();
  } catch (error) {
    if (!(error instanceof LoginRefused || error instanceof BadForm)) throw error;
    request.resume();
    response.writeHead(error instanceof LoginRefused ? 401 : 400).end();
  }
}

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
