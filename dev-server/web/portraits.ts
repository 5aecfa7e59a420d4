/** The page where people choose their profile picture. */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Person } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";
import { pushPerson } from "@dev-server/methods/people";
import { createBridgePage, sendPage } from "./pages";

/**
 * Serves both as the choice on the page and as the list of accepted values in `choosePortrait`, so
 * the two can't drift apart.
 */
const LOOKS = [1, 2, 3, 4, 5, 6];

/** The page of most web applications can't be framed, so neither can this one. */
const NO_FRAMES = {
  "x-frame-options": "DENY",
  "content-security-policy": "frame-ancestors 'none'",
};

export function showPortraits(
  { clock, webLogins }: Context,
  person: Person,
  request: IncomingMessage,
  response: ServerResponse,
): void {
  // A cookie that belongs to somebody else doesn't count: the person from the address then gets a
  // new login, whose cookie must be set before the page is sent.
  const known = webLogins.find(request);
  const isKnown = known?.person === person.id;
  const login = isKnown
    ? known
    : webLogins.begin(response, { person: person.id, since: clock.now() });
  const time = new Date(login.since).toLocaleTimeString("en-GB");
  // The page lies below "/backend/", so "../avatar/1-3.png" leads to "/avatar/1-3.png", where
  // pictures need no login.
  const portraits = LOOKS.map(
    (look) =>
      `<button class="portrait" data-look="${look}"><img src="../avatar/${person.id}-${look}.png" alt="Picture ${look}"></button>`,
  );
  const content = `<h1>Choose your picture</h1>
<p id="login">${isKnown ? `Still logged in since ${time}.` : `Logged in at ${time}.`}</p>
<div class="portraits">${portraits.join("")}</div>
<script>
for (const button of document.querySelectorAll(".portrait")) {
  button.onclick = async () => {
    const reply = await fetch("portrait?look=" + button.dataset.look, { method: "POST" });
    alert(reply.ok ? "This is your new picture." : "Your login here has ended. Open this page again.");
  };
}
</script>`;
  sendPage(response, createBridgePage("Choose your picture", content), NO_FRAMES);
}

export async function choosePortrait(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<void> {
  // The choice is in the address, so the body is discarded unread.
  request.resume();
  const login = context.webLogins.find(request);
  // A missing look becomes 0, which isn't in the list, so nothing changes.
  const look = Number(url.searchParams.get("look"));
  if (login && LOOKS.includes(look)) {
    const id = login.person;
    const avatar = `avatar/${id}-${look}.png`;
    // The person comes from the login and not from the request, so people can change only their
    // own picture. The store is updated first, then clients are told.
    context.store.change({ kind: "person", id, fields: { avatar } });
    pushPerson(context, { id, avatar });
  }
  response.writeHead(login ? 204 : 401).end();
}
