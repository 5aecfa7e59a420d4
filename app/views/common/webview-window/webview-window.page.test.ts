import "@/platform/testing/bridge";
import { expect, test, vi } from "vitest";
import { openWebviewWindow } from ".";

test("a page that is already open is shown without loading it again", () => {
  const open = vi.spyOn(window, "open").mockReturnValue({ closed: false } as Window);
  const first = openWebviewWindow({ id: "a", source: "https://a.example/" });
  expect(first).not.toBeNull();
  expect(openWebviewWindow({ id: "a", source: "https://b.example/" })).toBe(first);
  expect(open).toHaveBeenCalledOnce();
});
