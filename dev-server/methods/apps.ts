import type { Context } from "@dev-server/context";
import { visitProjects } from "@dev-server/web/projects";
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

/** An app that is only a web page. */
const createBoard = ({ address }: Context) => ({
  name: "company-board",
  displayName: "今日看板",
  description: "News and numbers of the day",
  type: "app",
  appType: "webView",
  version: "1.0.0",
  logo: "mdi-view-dashboard",
  webViewUrl: `${address}backend/board.html`,
  entryID: 1,
  enable: true,
});

/** The project management, which also shows its pages as cards in notifications. */
const createProjects = ({ address }: Context) => ({
  name: "kanvo-integrated",
  displayName: "Kanvo",
  description: "Products, projects and tasks",
  type: "app",
  appType: "webView",
  version: "1.0.0",
  logo: "mdi-view-column",
  webViewUrl: `${address}backend/projects/all.html`,
  entryID: 2,
  enable: true,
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
      return { data: packages ? [createBoard(context), createProjects(context), ...packages] : [] };
    },
  }),

  "entry/visit": method({
    params: z.strictObject({
      entryID: z.union([z.int(), z.string()]),
      referer: z.string(),
    }),
    run({ context, person }, { entryID, referer }) {
      const addresses: Record<string, string | undefined> = {
        1: `${context.address}backend/board.html`,
        2: visitProjects(context.address, referer, person.account),
      };
      const data = addresses[entryID];
      if (!data) throw new Refusal("There is no such entry.");
      return { data, module: "entry" };
    },
  }),
};
