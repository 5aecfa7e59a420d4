/*
 * Draws the navbar's user avatar in a page and checks that its status dot follows the user record,
 * although that record is changed in place and never replaced.
 */
import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { expect, test, vi } from "vitest";
import { createUser, setCurrentUser } from "@/core/profile";
import { delay } from "@/utils/delay";
import NavbarUser from "./navbar-user";

vi.spyOn(console, "log").mockReturnValue();

test("the status dot of the user is updated, also if only the connection is lost", async () => {
  const user = setCurrentUser(createUser({ server: "a.b", account: "mai" }));
  user.status = "online";
  draw(<NavbarUser />);
  // A function, so that each poll looks the element up again; undefined while no dot is drawn.
  const dot = () => stage.querySelector(".status-dot")?.classList;
  // Wait until the initial rendering has finished.
  await delay(50);
  expect(dot()).toContain("status-online");
  user.markDisconnect();
  await expect.poll(dot).toContain("status-offline");
});
