import type { Person } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import type { Answer } from "@dev-server/wire/envelope";

/** Logs in a person without a client. `hear` receives what the server sends to them. */
export function issueSession(
  { sessions }: Context,
  person: Person,
  hear: (message: Answer) => void = () => {},
): Connection {
  const session = sessions.begin({
    person: person.id,
    device: "server",
    lang: "en",
    serverName: "",
  });
  session.taken = true;
  session.connected = true;
  return {
    session,
    account: person.account,
    status: "online",
    subscriptions: new Set(),
    heard: undefined,
    caughtUp: false,
    send: hear,
    close: () => sessions.end(session),
    cut: () => {},
  };
}
