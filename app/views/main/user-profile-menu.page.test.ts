/*
 * Checks which optional entries the profile menu offers for different logins and for an outdated
 * client. Importing the menu module registers its creator, which getMenuItemsForContext then runs
 * for the user set by the test.
 */
import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { expect, test, vi } from "vitest";
import { getMenuItemsForContext } from "@/core/context-menu";
import { createUser, type LoginInfo, setCurrentUser } from "@/core/profile";
import type { ClientUpdate } from "@/core/profile/user";
import { checkClientUpdateInfo } from "@/core/updater";
import "./user-profile-menu";

vi.spyOn(console, "log").mockReturnValue();

/**
 * 64 hexadecimal digits. The QR entry is expected with this key, but not with "secret".
 */
const token = "0a".repeat(32);

test.each<[string, Partial<LoginInfo>, ClientUpdate | undefined, string[]]>([
  ["a password", { authKey: "secret" }, undefined, ["changePassword"]],
  ["a token", { authKey: token }, undefined, ["changePassword", "mobileQr"]],
  ["LDAP", { authKey: "secret", ldap: true }, undefined, []],
  [
    "an old client",
    { authKey: "secret" },
    { version: "99" },
    ["changePassword", "foundNewVersion"],
  ],
])(
  "the menu only contains the actions that are available with %s",
  (_, info, clientUpdate, expected) => {
    const user = setCurrentUser(createUser({ server: "https://a.b", account: "mia", ...info }));
    user.clientUpdate = clientUpdate;
    // Must run after clientUpdate is set and before the menu is built, which reads the updater's
    // status.
    checkClientUpdateInfo(user);
    const ids = getMenuItemsForContext("profile.menu", {}).map(({ id }) => id);
    const optional = ["changePassword", "mobileQr", "foundNewVersion"];
    // The result has the order of the optional list, not of the menu, so the expected ids must
    // follow that order.
    expect(optional.filter((id) => ids.includes(id))).toEqual(expected);
  },
);
