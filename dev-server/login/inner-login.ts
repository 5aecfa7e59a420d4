import type { Person } from "@dev-server/company/types";
import type { Connection } from "@dev-server/connections";
import type { Context } from "@dev-server/context";
import type { Answer } from "@dev-server/wire/envelope";

/** A connection inside the server, for people who have no client: `hear` gets what is sent to it. */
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
