/** Stands in for the company's web application, whose address clients get at their login. */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Context } from "@dev-server/context";
import { BadForm } from "@dev-server/files/multipart";
import { checkLogin } from "@dev-server/login/credentials";
import { LoginRefused } from "@dev-server/login/refused";
import { type BackendRequest, readAddress } from "./addresses";
import { takeGroupPicture } from "./group-picture";
import { showOfficePage } from "./office";
import { createTicketPage, PAGES, sendPage } from "./pages";
import { answerPicture } from "./pictures";
import { choosePortrait, showPortraits } from "./portraits";
import { createProjectPage } from "./projects";

/**
 * Tries the kinds of address in a fixed order: requests that carry their own proof, the choice of
 * a portrait, static pages and tickets, projects, and finally pictures, which answer 404 for what
 * they don't know.
 */
export async function answerBackend(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  const path = url.pathname.slice("/backend/".length);
  const asked = readAddress(`${path}${url.search}`, context.control.serverInfo);
  if (asked) return answerRequest(context, request, response, asked);
  if (request.method === "POST" && path === "portrait") {
    return choosePortrait(context, request, response, url);
  }
  // Other POST requests, and an "index.php" whose parameters don't fit, are noted as faults of the
  // client instead of ending in a plain 404.
  if (request.method === "POST" || path === "index.php") {
    return refuse(context, response, "", "the address is unknown");
  }
  // The check for own properties keeps inherited names such as "constructor" from being taken for
  // a page. A project page may add a login cookie to the response, so it has to be created before
  // anything is sent.
  const page =
    (Object.hasOwn(PAGES, path) ? PAGES[path] : createTicketPage(path)) ??
    createProjectPage(context, request, response, path, url.searchParams);
  if (page) sendPage(response, page);
  else await answerPicture(context, request, response, path);
}

/** Requests that prove in their address who sends them. */
async function answerRequest(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  asked: BackendRequest,
): Promise<void> {
  try {
    // The office page checks a session from its own parameters, so it doesn't go through the check
    // of account and key.
    if (asked.name === "integration/wopi") showOfficePage(context, response, asked.params);
    else await answerAuthorized(context, request, response, asked.params);
  } catch (error) {
    // An upload can be refused before its form has been read. This discards the rest of the body,
    // so that the connection isn't held up by it.
    request.resume();
    if (error instanceof LoginRefused) response.writeHead(error.status).end(error.body);
    else if (error instanceof BadForm) refuse(context, response, asked.name, error.message);
    else throw error;
  }
}

async function answerAuthorized(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  { account = "", token = "", url = "" }: BackendRequest["params"],
): Promise<void> {
  // A cookie counts only if it belongs to the account in the address. With a cookie of person 1
  // and the account of person 2, the key is checked as on a first visit.
  const known = context.store.personByLogin(account);
  const isKnown = known && context.webLogins.find(request)?.person === known.id;
  // The key expires within a minute, but people still reload the page.
  const person = isKnown ? known : checkLogin(context, account, token).person;
  // In path format the target is nested in an address that already uses the outer separator, so
  // its own parts are separated by "_". The query format ignores this setting.
  const target = readAddress(url, { ...context.control.serverInfo, requestFix: "_" });
  // The HTTP method is part of the comparison, so a GET for the upload matches neither case and is
  // refused.
  const wanted = `${request.method} ${target?.name}`;
  if (wanted === "POST file/uploadChatAvatar") {
    await takeGroupPicture(context, person, request, response);
  } else if (wanted === "GET user/changeavatar") {
    showPortraits(context, person, request, response);
  } else throw new BadForm("the target is unknown");
}

function refuse({ control }: Context, response: ServerResponse, method: string, problem: string) {
  control.noteFault({ account: "", method: method || "backend", problem });
  response.writeHead(400).end(problem);
}
