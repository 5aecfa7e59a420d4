/** Encoding messages in the compact form, compared with JSON. */

import { API_SCHEME } from "@dev-server/wire/api-scheme";
import { test } from "vitest";
import { JSONOptimizer } from "@/utils/json-optimizer";
import { compare } from "./ratio";

/**
 * Account, names and contact details differ from member to member, while role, status and
 * department repeat: the member at index 21 has id 22, gender f and department 1.
 */
const members = Array.from({ length: 10_000 }, (_, index) => ({
  id: index + 1,
  account: `person.${index}`,
  realname: `Person ${index}`,
  realnames: { en: `Person ${index}`, "zh-cn": `人 ${index}` },
  avatar: `avatar/${index}.png`,
  role: "dev",
  gender: index % 2 ? "f" : "m",
  dept: index % 20,
  admin: "no",
  email: `person.${index}@example.com`,
  phone: `010-${index}`,
  mobile: `${13_000_000_000 + index}`,
  status: "online",
  deleted: false,
}));

test("a list of 10,000 members in the compact format", async () => {
  // Both texts are prepared from the same reply before the comparison, so encoding is not part of
  // the time.
  const optimizer = new JSONOptimizer(API_SCHEME);
  const reply = { method: "usergetlist", result: "success", data: members };
  const compact = optimizer.encodeToJSON("usergetlistResponse", reply, "responsePack");
  const full = JSON.stringify(reply);
  await compare({
    name: "decoding a list of members by scheme",
    // The plain parser reads the full text with its repeated keys, while the subject has to
    // rebuild the members from the compact one.
    baseline: () => JSON.parse(full),
    subject: () => optimizer.decodeFromJSON(compact, null, "responsePack"),
    atMost: 3,
    rounds: 15,
  });
});
