import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { expect, test, vi } from "vitest";
import { drawPicture } from "@/components/sample-pictures";
import { events } from "@/core/events";
import { enter, leave } from "@/core/im/testing/account";
import ReloadedImage from "./reloaded-image";

test("a picture that couldn't be loaded is requested again after a reconnect", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const user = await enter();
  const address = URL.createObjectURL(await (await fetch(drawPicture(3, 2))).blob());
  const load = vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("no line"));
  draw(<ReloadedImage src={address}>missing</ReloadedImage>);
  await expect.poll(() => stage.textContent).toBe("missing");
  load.mockRestore();
  events.emit("server.user.reconnect", user);
  await expect.poll(() => stage.querySelector("img")?.naturalWidth).toBe(3);
  await leave();
});
