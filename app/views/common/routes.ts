/**
 * Routes of the main window. `_` is the path of a section, `__` the pattern of its subpages, and
 * `id` returns the path of a single item.
 */
const Routes = {
  chats: {
    _: "/chats",
    __: "/chats/:filterType/:id?",
    chat: {
      __: "/chats/:filterType/:id",
      id: (gid: string, filterType = ":filterType") => `/chats/${filterType}/${gid}`,
    },
    recents: { __: "/chats/recents", id: (gid: string) => `/chats/recents/${gid}` },
    contacts: { __: "/chats/contacts", id: (gid: string) => `/chats/contacts/${gid}` },
    groups: { __: "/chats/groups", id: (gid: string) => `/chats/groups/${gid}` },
  },
  contacts: { _: "/contacts", __: "/contacts/:objectType?/:filterType?" },
  conference: { _: "/conference" },
  exts: {
    _: "/exts",
    app: { __: "/exts/app/:id", id: (name: string) => `/exts/app/${name}` },
  },
  apps: { _: "/", __: "/:app/:filterType?/:id?/:params?" },
} as const;

export default Routes;
