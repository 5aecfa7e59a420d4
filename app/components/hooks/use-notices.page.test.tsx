import { draw, stage } from "@tests/stage";
import { Activity, useCallback, useLayoutEffect } from "react";
import { expect, test, vi } from "vitest";
import { DataChannel } from "@/core/db/data-channel";
import useNotices from "./use-notices";

const channel = new DataChannel<{ id: number }>({ delayTime: 0 });
let name = "";

function rename(next: string): void {
  name = next;
  channel.publishNow({ id: 1 });
}

function Name() {
  const subscribe = useCallback((notify: () => void) => {
    const id = channel.subscribe(1, notify);
    return () => {
      channel.unsubscribe(id);
    };
  }, []);
  useNotices(channel, subscribe);
  return name;
}

/** Changes the name after it was rendered, before subscriptions are made. */
function EarlyChange() {
  useLayoutEffect(() => rename("Ann"), []);
  return null;
}

test("changes before the subscription and while hidden are shown, too", async () => {
  const show = (mode: "visible" | "hidden") =>
    draw(
      <Activity mode={mode}>
        <Name />
        <EarlyChange />
      </Activity>,
    );
  show("visible");
  await vi.waitFor(() => expect(stage.textContent).toBe("Ann"));
  show("hidden");
  rename("Eve");
  show("visible");
  await vi.waitFor(() => expect(stage.textContent).toBe("Eve"));
  rename("Tom");
  await vi.waitFor(() => expect(stage.textContent).toBe("Tom"));
});
