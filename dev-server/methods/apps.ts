import { listWebApps, visitApp } from "@dev-server/web/apps";
import { z } from "zod";
import { type Method, method, nothing, Refusal } from "./method";
import { notificationsOf } from "./notify";

const time = z.string().regex(/^\d\d:\d\d$/);

const todo = z.strictObject({
  id: z.int().min(1).optional(),
  name: z.string().min(1),
  desc: z.string().optional(),
  pri: z.enum(["1", "2", "3", "4"]).optional(),
  date: z.string().regex(/^\d{4}-\d\d-\d\d$/),
  begin: time.optional(),
  end: time.optional(),
  type: z.string(),
});

export const appMethods: Record<string, Method> = {
  /**
   * Answered by a push with another name, since a reply with this one makes clients request it
   * again.
   */
  getnotification: method({
    params: z.tuple([]),
    run({ context, connection, person }) {
      const data = notificationsOf(context, person.id);
      connection.send({ method: "syncnotifications", data });
      return undefined;
    },
  }),

  todoupsert: method({
    params: z.tuple([todo]),
    run({ context }, [given]) {
      if (context.options.backend !== "quibb") throw new Refusal("This company has no todos.");
      return { data: { ...given, id: given.id ?? context.clock.now() } };
    },
  }),

  extensiongetlist: method({
    params: nothing,
    run({ context, person }) {
      const packages = context.packages.takeList(person.account);
      return { data: packages ? [...listWebApps(context), ...packages] : [] };
    },
  }),

  "entry/visit": method({
    params: z.strictObject({
      entryID: z.union([z.int(), z.string()]),
      referer: z.string(),
    }),
    run({ context, person }, { entryID, referer }) {
      const data = visitApp(context, person, entryID, referer);
      if (!data) throw new Refusal("The app isn't available at the moment.");
      return { data, module: "entry" };
    },
  }),
};
