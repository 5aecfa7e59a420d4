/*
 * Declares the shapes of all messages from which `SchemeCoder` derives the compact wire form. The
 * two packs are envelopes, `message`, `member` and `chat` are records, and the `...Response`
 * entries extend `responsePack`, replacing its loosely typed `data` with a list of records. Order
 * is part of the format: a value travels without its name, at its property's position, so
 * inserting or moving a property shifts those behind it. Names of entries matter too, because the
 * coder numbers them in sorted order.
 */
import type { ApiScheme, DataScheme } from "./scheme";

/**
 * Values of type `any` pass through the coder unchanged. The order of the arguments is the order
 * on the wire.
 */
const any = (...names: string[]): DataScheme[] => names.map((name) => ({ name, type: "any" }));
/**
 * Has the same name as the `data` property of `responsePack`, so it takes over that property's
 * position, index 3, instead of being appended.
 */
const list = (of: string): DataScheme => ({ name: "data", type: "array", arrType: of });

/**
 * The scheme that clients get with `--scheme`. Objects lose all properties that aren't listed here,
 * so new fields must be added.
 */
export const API_SCHEME: ApiScheme = {
  $version: "8.0.1",
  $encodeName: true,
  $validation: false,
  $omitDefaultProps: true,
  requestPack: {
    type: "object",
    props: [
      { name: "version", type: "string" },
      { name: "device", type: "string" },
      { name: "lang", type: "string" },
      { name: "method", type: "string" },
      ...any("params", "rid", "userID", "module"),
      ...any("type", "objects", "cgid", "users", "typing"),
    ],
  },
  responsePack: {
    type: "object",
    props: [
      { name: "method", type: "string" },
      ...any("rid"),
      { name: "result", type: "string", map: ["success", "fail"], default: "success" },
      ...any("data", "message", "pager", "sessionID", "reason", "device", "module", "code"),
    ],
  },
  messagesendResponse: { type: "object", extend: "responsePack", props: [list("message")] },
  messagegetlistResponse: { type: "object", extend: "responsePack", props: [list("message")] },
  chatgetlistResponse: { type: "object", extend: "responsePack", props: [list("chat")] },
  usergetlistResponse: { type: "object", extend: "responsePack", props: [list("member")] },
  message: {
    type: "object",
    props: [
      { name: "id", type: "number" },
      { name: "index", type: "number" },
      ...any("gid", "cgid", "user", "date"),
      { name: "type", type: "string", default: "normal" },
      { name: "contentType", type: "string", default: "plain" },
      ...any("content"),
      { name: "deleted", type: "boolean", default: false },
      { name: "data", type: "any", default: "" },
    ],
  },
  member: {
    type: "object",
    props: [
      { name: "id", type: "number" },
      ...any("account", "realname", "realnames", "avatar", "role", "gender", "dept"),
      { name: "admin", type: "string", default: "no" },
      ...any("email", "phone", "mobile", "status"),
      { name: "deleted", type: "boolean", default: false },
      ...["site", "weixin", "qq", "address"].map((name) => ({ name, type: "any", default: "" })),
    ],
  },
  chat: {
    type: "object",
    props: [
      ...any("gid", "id", "type", "name", "createdDate", "createdBy", "ownedBy", "editedDate"),
      ...any("lastActiveTime", "members", "admins", "lastMessageInfo", "lastReadMessageIndex"),
      ...any("category", "committers", "pinnedMessages", "mergedChats", "avatar"),
      ...["public", "adminInvite", "star", "mute", "hide", "freeze"].map((name) => ({
        name,
        type: "boolean",
      })),
      ...["dismissDate", "mergedDate", "archiveDate"].map((name) => ({ name, type: "number" })),
    ],
  },
};
