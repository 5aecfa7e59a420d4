import type { IncomingMessage, ServerResponse } from "node:http";
import { mix } from "@dev-server/company/seed";
import type { Context } from "@dev-server/context";
import { type Bytes, inMemory, onDisk, sendBytes } from "@dev-server/files/download";
import { drawPicture, drawPortrait, isMotif } from "@dev-server/files/drawing";
import { BadForm } from "@dev-server/files/multipart";
import { renderPng } from "@dev-server/files/pictures";
import { checkLogin } from "@dev-server/login/credentials";
import { LoginRefused } from "@dev-server/login/refused";
import { readAddress } from "./addresses";
import { takeGroupPicture } from "./group-picture";
import { PAGES } from "./pages";

const PNG = { "content-type": "image/png", "cache-control": "max-age=3600" };
const PICTURE_EDGE = 128;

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
  const path = url.pathname.slice("/backend/".length);
  if (request.method === "POST") {
    return answerAuthorized(context, request, response, `${path}${url.search}`);
  }
  const page = Object.hasOwn(PAGES, path) ? PAGES[path] : undefined;
  if (page) {
    response.writeHead(200, { "content-type": "text/html; charset=utf-8" }).end(page);
    return;
  }
  const picture = await findPicture(context, path);
  if (picture) await sendBytes(request, response, picture, false, PNG);
  else response.writeHead(404).end();
}

async function findPicture({ files }: Context, path: string): Promise<Bytes | undefined> {
  const [, id] = /^image\/(\d+)\.png$/.exec(path) ?? [];
  if (id) return onDisk(files.pathOf(Number(id), true));
  const [, motif, seed] = /^group\/([a-z]+)-(\d+)\.png$/.exec(path) ?? [];
  if (motif && isMotif(motif)) {
    return inMemory(await renderPng(drawPicture(motif, PICTURE_EDGE, PICTURE_EDGE, Number(seed))));
  }
  return path === "data/image/tavobot.png" ? inMemory(await renderPng(BOT)) : undefined;
}

/** Requests that identify their sender by a login key in the address. */
async function answerAuthorized(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  address: string,
): Promise<void> {
  const form = context.control.serverInfo;
  const { name, params } = readAddress(address, form) ?? {};
  const target = readAddress(params?.url ?? "", { ...form, requestFix: "_" });
  try {
    if (name !== "im/authorize" || !params) throw new BadForm("the address is unknown");
    const { person } = checkLogin(context, params.account ?? "", params.token ?? "");
    if (target?.name !== "file/uploadChatAvatar") throw new BadForm("the target is unknown");
    await takeGroupPicture(context, person, request, response);
  } catch (error) {
    request.resume();
    if (error instanceof LoginRefused) {
      response.writeHead(error.status).end(error.body);
      return;
    }
    if (!(error instanceof BadForm)) throw error;
    const account = params?.account ?? "";
    context.control.noteFault({ account, method: name ?? "backend", problem: error.message });
    response.writeHead(400).end(error.message);
  }
}
