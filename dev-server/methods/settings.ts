import { z } from "zod";
import { type Method, method, Refusal } from "./method";

const settings = z.record(z.string(), z.unknown());

export const settingsMethods: Record<string, Method> = {
  /**
   * A hash requests the stored settings if they differ from the client's; an object uploads new
   * ones.
   */
  usersyncsettings: method({
    params: z.tuple([z.string(), z.union([z.string(), settings])]),
    run({ context, connection, person }, [account, given]) {
      if (account.toLowerCase() !== person.account) throw new Refusal("This is not your account.");
      const stored = context.store.settingsOf(person.id);
      if (typeof given === "string") {
        return { data: stored && stored.hash !== given ? stored : null };
      }
      const next = "hash" in given ? given : merge(stored, given);
      context.store.change({ kind: "settings", id: person.id, settings: next });
      const push = { method: "usersyncsettings", data: given };
      context.connections.pushToPerson(person.id, push, connection);
      return { data: null };
    },
  }),
};

/** Partial changes come without a hash, and invalidate the stored one. */
function merge(stored: Record<string, unknown> = {}, changes: Record<string, unknown>) {
  const { hash, ...rest } = stored;
  return { ...rest, ...changes };
}
