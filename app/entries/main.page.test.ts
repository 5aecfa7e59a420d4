// Load the components first, because they add key listeners and a container for dialogs on import.
import "@/components/display";
import { getListeners } from "@tests/listeners";
import { expect, test, vi } from "vitest";

test("importing a page's modules has no effect; its services start on request and clean up completely", async () => {
  const openDatabase = vi.spyOn(indexedDB, "open");
  const connect = vi.spyOn(window, "WebSocket");
  const before = getListeners();
  const [{ startServices }, { initIM }, { loadExtensionsModules }] = await Promise.all([
    import("@/core/runtime/services"),
    import("@/core/im"),
    import("@/exts/runtime"),
    import("@/core/runtime"),
    import("@/views/external"),
    import("@/views/index"),
    import("@/views/chats"),
    import("@/views/register-ui-commands"),
    import("@/views/chats/chat-send-code-dialog"),
  ]);
  expect(getListeners()).toEqual(before);
  const stops = [startServices(), initIM(), await loadExtensionsModules()];
  expect(getListeners().length).toBeGreaterThan(before.length);
  for (const stop of stops) stop();
  expect(getListeners()).toEqual(before);
  expect([openDatabase, connect].map(({ mock }) => mock.calls)).toEqual([[], []]);
});
